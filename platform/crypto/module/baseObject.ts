/** Base class of most classes in this folder. `handle` holds the state; several objects may share it. */
export class BaseObject<Handle extends object = object> {
  handle: Handle;

  constructor(handle: Handle) {
    this.handle = handle;
  }

  /** Creates an object with an existing `handle`, without calling the constructor. */
  static wrap<T extends BaseObject>(
    this: { readonly prototype: T },
    handle: T['handle'] | null | undefined,
  ): T {
    if (!handle) {
      throw new TypeError('BaseObjectCheck::Wrong incoming object for wrap function');
    }
    const made = Object.create(this.prototype) as T;
    made.handle = handle;
    return made;
  }
}

export const comparisonSign = (order: number): -1 | 0 | 1 => (order < 0 ? -1 : order > 0 ? 1 : 0);
