import { styled } from '@mui/material/styles';
import { Check, HardDrive } from 'lucide-react';
import { useState } from 'react';
import { textFinder } from '../../../shared/text/foldText';
import { isSkippedBySync } from '../../../shared/mail/mailAccounts';
import type { FolderTarget } from '../../../store/mail/letters/changeLetterPlace';
import { moveChosen, selectShowsSaved, selectTargets } from '../../../store/mail/letters/chosenLetters';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { FoldingSection } from '../../common/panels/FoldingSection';
import { PanelBody } from '../../common/layout';
import { SearchField } from '../../common/fields/SearchField';
import { SideBarListItem } from '../../common/panels/SideBarListItem';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { focusLetterList } from '../focusLetterList';
import { useRowsWhenOpened } from '../useRowsWhenOpened';
import { folderIcon } from './folderIcon';
import { nestFolders } from './nestFolders';

const Account = styled('div')({ '& .MuiAccordionDetails-root': { padding: '0 0 12px' } });

interface MoveToFolderPanelProps {
  readonly isOpen: boolean;
  readonly close: () => void;
  readonly choose: (target: FolderTarget) => void;
  /** Folder that was chosen earlier; 0 if there is none. */
  readonly chosenFolderId?: number;
  /** Current folder of the letters, which cannot be chosen as target. */
  readonly from?: Partial<FolderTarget>;
  /** For letters that are still on a server: offers only folders of their own account. */
  readonly isOneAccount?: boolean;
}

export function MoveToFolderPanel({
  isOpen,
  close,
  choose,
  chosenFolderId,
  from,
  isOneAccount,
}: MoveToFolderPanelProps) {
  const accounts = useAppSelector(({ mailAccounts }) => mailAccounts.mailAccounts);
  const chosenId = useAppSelector(({ mailAccounts }) => mailAccounts.choosedMailAccountId);
  const ownId = from?.targetAccountId ?? chosenId;
  const folders = useAppSelector(({ messages }) => messages.folders);
  const [text, setText] = useState('');
  const holds = textFinder(text);
  const [target, setTarget] = useState<FolderTarget>();
  const chosen = target?.targetFolderId ?? chosenFolderId;
  const targetFolder = folders[target?.targetAccountId ?? 0]?.find(({ id }) => id === target?.targetFolderId);
  const isTargetShown = targetFolder !== undefined && (!text || holds(targetFolder.decodedName));
  const listed = isOneAccount ? accounts.filter(({ id }) => id === ownId) : accounts;

  return (
    <TopBarDrawer isOpen={isOpen} close={close} title="Переместить в папку">
      <PanelBody>
        <SearchField autoFocus value={text} onChange={setText} />
        {listed.map((account) => {
          const { id = 0, mailAccountConnectionParams } = account;
          const isFailing = isSkippedBySync(account);
          const all = folders[id] ?? [];
          const found = text
            ? all
                .filter(({ decodedName }) => holds(decodedName))
                .map((folder) => ({ folder, title: folder.decodedName ?? '', level: 0 }))
            : nestFolders(all);
          return (
            // When a search begins, the new `key` creates the sections again, so that they are unfolded and show the results.
            <Account key={`${id} ${text !== ''}`}>
              <FoldingSection
                title={mailAccountConnectionParams.mail}
                note={isFailing ? 'Аккаунт недоступен' : undefined}
                disabled={isFailing}
                isOpenAtFirst={
                  (listed.length === 1 || text !== '' || target?.targetAccountId === id) && !isFailing
                }
              >
                {found.map(({ folder, title, level }) => {
                  const Icon = chosen === folder.id ? Check : folderIcon(folder.parsedFlags);
                  const isOut =
                    folder.parsedFlags.SentMail ||
                    // A `NoSelect` folder cannot contain letters, only other folders.
                    folder.parsedFlags.NoSelect ||
                    folder.id === from?.targetFolderId;
                  return (
                    <SideBarListItem
                      key={folder.id}
                      open
                      title={title}
                      showTooltip
                      extraTitle={folder.decodedName ?? ''}
                      level={level}
                      icon={<Icon />}
                      selected={chosen === folder.id}
                      disabled={isOut}
                      // Warns the user: letters in a local folder are stored only on this device, and no longer on their server.
                      note={
                        Boolean(folder.local) && (
                          <>
                            <HardDrive size={16} aria-hidden />
                            Только локально
                          </>
                        )
                      }
                      clickAction={() => setTarget({ targetAccountId: id, targetFolderId: folder.id })}
                    />
                  );
                })}
              </FoldingSection>
            </Account>
          );
        })}
      </PanelBody>
      <DialogButtonRow
        acceptTitle="Переместить"
        disabled={!isTargetShown}
        acceptAction={() => {
          if (target) choose(target);
          close();
        }}
        cancelTitle="Отмена"
        cancelAction={close}
        reverseButtonsOrder
      />
    </TopBarDrawer>
  );
}

/** Panel for moving the letters that are chosen in the list. The button "В папку" opens it. */
export function MoveLettersPanel() {
  const dispatch = useAppDispatch();
  const isOpen = useAppSelector(({ messages }) => messages.showFoldersPanel);
  const areSaved = useAppSelector(selectShowsSaved);
  const moved = useRowsWhenOpened(useAppSelector(selectTargets), isOpen);
  // The current folder of the letters cannot be chosen, unless they come from several folders. Letters that are stored only on
  // this device (`areSaved`) can go to any folder.
  const [targetFolderId, ...others] = new Set(moved.rows.map(({ Folder_ID }) => Folder_ID));
  return (
    <MoveToFolderPanel
      key={String(isOpen)}
      from={areSaved || others.length > 0 ? undefined : { targetFolderId }}
      isOpen={isOpen}
      isOneAccount={!areSaved}
      close={() => dispatch(messagesActions.setShowFoldersPanel(false))}
      choose={(target) => {
        void dispatch(moveChosen(moved.taken.current!, target));
        focusLetterList();
      }}
    />
  );
}
