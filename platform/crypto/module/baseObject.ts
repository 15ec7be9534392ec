/**
 * The base of every class of the module. `handle` holds the object's state; objects that are two views of one
 * thing share it.
 */
export class BaseObject<Handle extends object = object> {
  handle: Handle;

  constructor(handle: Handle) {
    this.handle = handle;
  }

  /** An object of this class over a state that exists already. */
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

/** How every comparison of the module answers. */
export const signOf = (order: number): -1 | 0 | 1 => (order < 0 ? -1 : order > 0 ? 1 : 0);
