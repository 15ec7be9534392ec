import type { NativeWindow, WindowSystem } from './nativeWindow';

/**
 * Windows, macOS and Wayland: the browser's own window with the system's frame. Hiding it for good is not to
 * be had from the browser there, so that a hidden window is a minimized one.
 */
export const framedWindows: WindowSystem = {
  canDropFrames: false,
  expect: (shape, owner) => ({
    found: Promise.resolve(),
    async arrived({ width, height }) {
      await owner.setSize(Math.min(shape.width, width), Math.min(shape.height, height));
      let isVisible = !shape.isHidden;
      // A hidden window that is not minimized would cover the one that is shown meanwhile.
      if (shape.isHidden) await owner.setState('minimized');
      const native: NativeWindow = {
        async show() {
          isVisible = true;
          await owner.setState('normal');
        },
        async hide() {
          isVisible = false;
          await owner.setState('minimized');
        },
        minimize: () => owner.setState('minimized'),
        async toggleMaximize() {
          await owner.setState((await owner.getState()) === 'maximized' ? 'normal' : 'maximized');
        },
        async state() {
          const state = await owner.getState();
          return { isVisible, isMinimized: state === 'minimized', isMaximized: state === 'maximized' };
        },
        follow: () => Promise.resolve(),
      };
      return native;
    },
    forget() {},
  }),
  close() {},
};
