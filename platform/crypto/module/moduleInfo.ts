import { BaseObject } from './baseObject';

/** What this build of the module can do. */
export class ModuleInfo extends BaseObject {
  readonly cadesEnabled = true;

  constructor() {
    super({});
  }
}
