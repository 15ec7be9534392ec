import type { NativeWindow, WindowSystem } from './nativeWindow';
import { deferred } from '../deferred';

/** Windows without a display: they only remember their state. */
export const headlessWindows: WindowSystem = {
  canDropFrames: true,
  expect(shape, owner) {
    // All pages share one browser window, and each new page sets its size. Therefore the next page is opened only when this one
    // has done so.
    const found = deferred();
    return {
      found: found.promise,
      async arrived() {
        await owner.setSize(shape.width, shape.height).finally(found.resolve);
        return unseenWindow();
      },
      forget: found.resolve,
    };
  },
  close() {},
};

function unseenWindow(): NativeWindow {
  let state = { isVisible: false, isMinimized: false, isMaximized: false };
  const change = (changes: Partial<typeof state>) => {
    state = { ...state, ...changes };
    return Promise.resolve();
  };
  return {
    show: () => change({ isVisible: true, isMinimized: false }),
    hide: () => change({ isVisible: false }),
    minimize: () => change({ isMinimized: true }),
    toggleMaximize: () => change({ isMaximized: !state.isMaximized, isMinimized: false }),
    state: () => Promise.resolve(state),
    follow: () => Promise.resolve(),
  };
}
