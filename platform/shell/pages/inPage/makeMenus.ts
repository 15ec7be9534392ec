/*
 * Draws one menu at a time in a layer over the page and reports what the user picks.
 * `offerEditing` builds the entries for a right click and hands them to `show`, which places the
 * menu at `pointer` and keeps its handlers in `open`, where `takeKey` finds them. Nothing here
 * updates `pointer`, so whoever listens to the mouse has to set it before a menu is shown.
 */
import type { EditAction, MenuEntry } from '../../types';
import type { PageParts } from '../pageSource';
import type { Tell } from '../pageProtocol';

export interface Menus {
  /** Where the next menu opens. */
  pointer: { x: number; y: number };
  /** Shows a menu. One that is still open closes, and its `answer` is called without a choice. */
  show(entries: readonly MenuEntry[], answer: (choice?: string) => void): void;
  /** Returns true if an open menu has handled the key. */
  takeKey(event: KeyboardEvent): boolean;
  /** Shows a menu for cut, copy and paste on a right click, unless the page handles the event. */
  offerEditing(event: MouseEvent): void;
}

export function makeMenus({ addLayer }: PageParts, tell: Tell): Menus {
  // Set exactly while a menu is on screen: `show` fills it and `close` empties it.
  let open: { key(event: KeyboardEvent): void; close(choice?: string): void } | undefined;

  const menus: Menus = {
    pointer: { x: 0, y: 0 },

    takeKey(event) {
      if (!open) return false;
      // Every key is swallowed while a menu is open, even one the menu has no use for, so nothing
      // is typed behind it.
      event.preventDefault();
      event.stopPropagation();
      open.key(event);
      return true;
    },

    show(entries, answer) {
      open?.close();
      const { host, root } = addLayer(`
        [role=menu] { position: fixed; min-width: 180px; padding: 4px 0; background: #fff; color: #222;
          font: 14px 'Inter Variable', system-ui, sans-serif; border: 1px solid #0002; border-radius: 6px;
          box-shadow: 0 4px 16px #0003; user-select: none; cursor: default }
        [role=menuitem] { display: flex; justify-content: space-between; gap: 32px; padding: 6px 16px }
        [role=menuitem].chosen { background: #0001 }
        [aria-disabled=true] { color: #0006 }
        kbd { font: inherit; color: #0008 }
      `);
      const menu = document.createElement('div');
      menu.setAttribute('role', 'menu');
      const items = entries.map((entry, index) => {
        const item = document.createElement('div');
        item.setAttribute('role', 'menuitem');
        item.setAttribute('aria-disabled', String(entry.isDisabled ?? false));
        item.append(entry.label);
        if (entry.shortcut) {
          item.append(Object.assign(document.createElement('kbd'), { textContent: entry.shortcut }));
        }
        item.addEventListener('pointerenter', () => choose(index));
        item.addEventListener('click', () => run(entry));
        return item;
      });
      menu.append(...items);
      root.append(menu);
      const { x, y } = menus.pointer;
      // The menu has to be in the document by now, because its size is measured. It stays 4 pixels
      // off the edge: in a window 1000 wide, a menu 180 wide asked for at x = 900 lands at 816. If
      // it is larger than the window, the outer 0 wins and its start stays visible.
      menu.style.left = `${Math.max(0, Math.min(x, innerWidth - menu.offsetWidth - 4))}px`;
      menu.style.top = `${Math.max(0, Math.min(y, innerHeight - menu.offsetHeight - 4))}px`;

      let chosen = -1;
      const choose = (index: number): void => {
        items[chosen]?.classList.remove('chosen');
        chosen = index;
        // The arrows also stop at a disabled entry, which gets no highlight and which `run`
        // ignores.
        if (!entries[index]?.isDisabled) items[index]?.classList.add('chosen');
      };
      const run = (entry: MenuEntry | undefined): void => {
        if (!entry || entry.isDisabled) return;
        // Closes first, so `answer` has the id and the layer is gone before the edit is asked for.
        close(entry.id);
        if (entry.edit) tell({ kind: 'edit', action: entry.edit });
      };
      const close = (choice?: string): void => {
        // Ignores a menu that is already closed or replaced, so `answer` is called at most once.
        // The "blur" listener of an earlier menu may still be waiting and ends up here, too.
        if (open !== opened) return;
        open = undefined;
        host.remove();
        answer(choice);
      };
      const opened = {
        close,
        key({ key }: KeyboardEvent): void {
          const step = key === 'ArrowDown' ? 1 : key === 'ArrowUp' ? -1 : 0;
          // Wraps around at both ends. With 4 entries and none chosen, down gives (-1 + 1 + 4) % 4
          // = 0 and up gives (0 - 1 + 4) % 4 = 3.
          if (step) choose((Math.max(chosen, step > 0 ? -1 : 0) + step + items.length) % items.length);
          else if (key === 'Enter') run(entries[chosen]);
          else if (key === 'Escape') close();
        },
      };
      open = opened;
      // Clicks must not move the focus, or else the selection that the menu acts on is lost.
      host.addEventListener('mousedown', (event) => event.preventDefault());
      host.addEventListener('pointerdown', (event) => {
        event.preventDefault();
        if (!event.composedPath().includes(menu)) close();
      });
      host.addEventListener('contextmenu', (event) => {
        event.preventDefault();
        event.stopPropagation();
      });
      window.addEventListener('blur', () => close(), { once: true });
    },

    offerEditing(event) {
      if (event.defaultPrevented) return;
      // The browser's own menu would offer reloading, printing and developer tools.
      event.preventDefault();
      const target = event.composedPath()[0] as HTMLElement;
      const isField = /^(input|textarea)$/.test(target.localName ?? '');
      const field = isField ? (target as HTMLInputElement) : undefined;
      const isEditable = field ? !field.readOnly && !field.disabled : target.isContentEditable;
      // Inputs without a text selection, such as checkboxes, have null at both ends, which counts
      // as nothing selected.
      const isSelected = field
        ? field.selectionStart !== field.selectionEnd
        : Boolean(target.ownerDocument?.getSelection()?.toString());
      if (!field && !isEditable && !isSelected) return;
      // The page's language decides, because the browser may have another one.
      const isRussian = (document.documentElement.lang || navigator.language).startsWith('ru');
      const all: { edit: EditAction; label: string; key: string; isOff?: boolean }[] = [
        { edit: 'cut', label: isRussian ? 'Вырезать' : 'Cut', key: 'X', isOff: !isSelected },
        { edit: 'copy', label: isRussian ? 'Копировать' : 'Copy', key: 'C', isOff: !isSelected },
        { edit: 'paste', label: isRussian ? 'Вставить' : 'Paste', key: 'V' },
        { edit: 'selectAll', label: isRussian ? 'Выделить всё' : 'Select all', key: 'A' },
      ];
      // Text that can only be read keeps copy and select all. Cut and paste need an editable
      // target.
      const offered = all.filter(({ edit }) => isEditable || edit === 'copy' || edit === 'selectAll');
      menus.show(
        offered.map(({ edit, label, key, isOff }) => ({
          id: edit,
          edit,
          label,
          shortcut: `Ctrl+${key}`,
          isDisabled: isOff ?? false,
        })),
        () => {},
      );
    },
  };
  return menus;
}
