import type { NativeWindow, WindowSystem } from './nativeWindow';

/**
 * For Windows, macOS and Wayland: windows with the system's frame. Hidden windows are minimized
 * there, because the browser cannot hide a window completely.
 */
export const framedWindows: WindowSystem = {
  canDropFrames: false,
  expect: (shape, owner) => ({
    found: Promise.resolve(),
    async arrived({ width, height }) {
      await owner.setSize(Math.min(shape.width, width), Math.min(shape.height, height));
      let isVisible = !shape.isHidden;
      // Without this, the new hidden window would cover a visible one.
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
