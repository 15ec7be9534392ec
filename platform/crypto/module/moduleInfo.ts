import { BaseObject } from './baseObject';

/** Features that this build of the module supports. */
export class ModuleInfo extends BaseObject {
  readonly cadesEnabled = true;

  constructor() {
    super({});
  }
}
