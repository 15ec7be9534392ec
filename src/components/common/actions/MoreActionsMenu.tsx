/*
 * Keeps the clicked button as the anchor of an `ActionMenu`, which is open while the anchor is set
 * and clears it through `close`.
 */
import { Ellipsis } from 'lucide-react';
import { useState } from 'react';
import { ActionMenu, type MenuAction } from './ActionMenu';
import { AppIconButton } from './AppIconButton';

/** A button with three dots that opens a menu of further actions. */
export function MoreActionsMenu({ list }: { readonly list: readonly MenuAction[] }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  return (
    <>
      <AppIconButton
        title="Ещё"
        icon={<Ellipsis />}
        isOn={anchor !== null}
        clickAction={(event) => {
          event.stopPropagation();
          // `currentTarget` is the button itself, whereas `target` could be the icon inside it.
          setAnchor(event.currentTarget);
        }}
      />
      <ActionMenu list={list} anchor={anchor} close={() => setAnchor(null)} />
    </>
  );
}
