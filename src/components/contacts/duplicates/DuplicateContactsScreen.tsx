/*
 * Shows the groups of duplicate contacts as a virtual list of boxes, with a button row below it.
 * The groups and the state of a running merge come from the store, while the set of expanded
 * groups is local and keyed by e-mail address. The groups are renewed on mounting. The button row
 * offers merging while unmerged groups remain, and only closing after that.
 */
import { useCallback, useEffect, useState } from 'react';
import type { Duplicates } from '../../../store/contacts/contactsState';
import { mergeAllDuplicates, renewDuplicates, selectDuplicates } from '../../../store/contacts/duplicates';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { PanelBody } from '../../common/layout';
import { VirtualStack } from '../../common/panels/VirtualStack';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { useCloseTab } from '../../shell/useCloseTab';
import { DuplicatesBox, heightOfBox } from './DuplicatesBox';

/** Lists local contacts with the same e-mail address, so that the user can merge them. */
export function DuplicateContactsScreen() {
  const dispatch = useAppDispatch();
  const duplicates = useAppSelector(selectDuplicates);
  const isMerging = useAppSelector(({ contacts }) => contacts.mergeRun !== undefined);
  /** E-mail addresses of the expanded groups. */
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set());
  // Merged groups stay in the list but no longer count: of three groups with one merged, the
  // button shows 2. An empty list also gives 0 and so the closing button.
  const left = duplicates.filter(({ mergedId }) => !mergedId).length;

  // Contacts may have been changed while another tab was shown.
  useEffect(() => {
    void dispatch(renewDuplicates());
  }, [dispatch]);

  const close = useCloseTab();
  const toggle = (email: string): void => {
    // React compares state by reference, so the set is copied before the change. `delete` returns
    // false for an address that was not in it, which is then added.
    const next = new Set(open);
    if (!next.delete(email)) next.add(email);
    setOpen(next);
  };
  // The function changes identity only together with `open`, the one input besides the group that
  // affects a height.
  const heightOf = useCallback((group: Duplicates) => heightOfBox(group, open.has(group.email)), [open]);
  return (
    <>
      {duplicates.length === 0 ? (
        <PanelBody sx={{ bgcolor: 'background.paper' }}>
          <EmptyTabPlaceholder tab="duplicates" />
        </PanelBody>
      ) : (
        <VirtualStack
          items={duplicates}
          heightOf={heightOf}
          draw={(group) => (
            <DuplicatesBox
              key={group.email}
              group={group}
              isOpen={open.has(group.email)}
              toggle={() => toggle(group.email)}
            />
          )}
        />
      )}
      {left === 0 ? (
        <DialogButtonRow acceptTitle="Закрыть" acceptAction={close} />
      ) : (
        <DialogButtonRow
          cancelAction={close}
          acceptTitle={`Объединить все(${left})`}
          acceptAction={() => void dispatch(mergeAllDuplicates())}
          disabled={isMerging}
        />
      )}
    </>
  );
}
