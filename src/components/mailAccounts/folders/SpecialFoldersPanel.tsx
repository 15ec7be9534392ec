/*
 * Edits a copy of the stored folder settings and saves it on request. The outer component owns the
 * drawer and the question about unsaved changes, while the form inside owns the edited values and
 * reports whether they differ from the stored ones. On submit, folders that were switched off
 * first lead to a dialog about their letters; those folders are emptied before the settings are
 * saved. The panel closes only after a successful save or when the user leaves.
 */
import { useState } from 'react';
import { emptyFolders } from '../../../store/mail/accounts/emptyFolders';
import { useAppDispatch } from '../../../store/state';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { InfoHint } from '../../common/fields/InfoHint';
import { LoadingOverlay } from '../../common/dialogs/LoadingOverlay';
import { PanelBody } from '../../common/layout';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { useTabRoute } from '../../shell/tabPlace';
import { useUnsavedQuestion } from '../../shell/useUnsavedQuestion';
import { useAccount } from '../useAccount';
import { DropFoldersDialog } from './DropFoldersDialog';
import { ReportsTick } from './ReportsTick';
import { droppedFolders, hasChanged } from './specialFolders';
import { SpecialFoldersEditor } from './SpecialFoldersEditor';
import { FOLDERS, FOLDERS_HINT } from './texts';

interface SpecialFoldersPanelProps {
  readonly accountId: number;
  readonly isOpen: boolean;
  readonly close: () => void;
}

/** Panel for the special folders of an existing account. Changes are stored when the user presses "Сохранить". */
export function SpecialFoldersPanel({ isOpen, close, accountId }: SpecialFoldersPanelProps) {
  const [isEdited, setIsEdited] = useState(false);
  // The flag is cleared here because the form reports only on edits. A flag left over from the
  // last time would ask about unsaved changes in a form that nobody has touched.
  const leave = (): void => {
    setIsEdited(false);
    close();
  };
  const { ask, question } = useUnsavedQuestion(isEdited, leave);
  // Without a question to ask, cancelling leaves at once.
  const askAndLeave = ask ?? leave;
  return (
    <>
      <TopBarDrawer
        isOpen={isOpen}
        close={askAndLeave}
        ask={ask}
        title={FOLDERS}
        width={568}
        actions={<InfoHint about text={FOLDERS_HINT} />}
      >
        <FoldersForm accountId={accountId} cancel={askAndLeave} leave={leave} onEdited={setIsEdited} />
      </TopBarDrawer>
      {question}
    </>
  );
}

interface FoldersFormProps {
  readonly accountId: number;
  readonly cancel: () => void;
  readonly leave: () => void;
  readonly onEdited: (isEdited: boolean) => void;
}

/** Created again each time the panel opens, so that it starts with the stored settings. */
function FoldersForm({ accountId, cancel, leave, onEdited }: FoldersFormProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { account, save } = useAccount(accountId);
  const { mailFolders: stored = {}, capabilityCreateSpecialUse = false } =
    account.mailAccountConnectionParams;
  const areReportsHidden = Boolean(account.mailAccountCommonParams?.hideReports);
  // The stored folders are only the starting value; later changes to the account do not overwrite
  // what is being edited.
  const [folders, setFolders] = useState(stored);
  const [hideReports, setHideReports] = useState(areReportsHidden);
  const [dropped, setDropped] = useState<readonly string[]>([]);
  const [isSaving, setIsSaving] = useState(false);

  const edit = (next: typeof folders, areHidden: boolean): void => {
    setFolders(next);
    setHideReports(areHidden);
    // Compares with the stored settings instead of just reporting an edit, so that ticking a
    // folder off and on again leaves nothing unsaved.
    onEdited(hasChanged(stored, next) || areHidden !== areReportsHidden);
  };

  // Takes the folders as a parameter because `drop` has to save a corrected map, which a state
  // update would not make visible in the running call. Connection parameters are sent only if a
  // folder differs; when just the receipts tick has changed, only the common parameters go out.
  async function store(mailFolders = folders): Promise<void> {
    setIsSaving(true);
    const isStored = await save({
      ...(hasChanged(stored, mailFolders) && { mailAccountConnectionParams: { mailFolders } }),
      mailAccountCommonParams: { hideReports },
    });
    setIsSaving(false);
    // After a failed save the form stays open with its edits.
    if (isStored) leave();
  }

  async function drop(areLettersKept: boolean): Promise<void> {
    setIsSaving(true);
    // `dropped` holds keys of the map, but the letters are handled by folder name.
    const names = dropped.map((key) => folders[key]!.name);
    const full = await dispatch(emptyFolders(route, accountId, names, areLettersKept));
    // Folders that could not be emptied are not removed, or else their letters would be lost.
    const kept = dropped.filter((key) => full.includes(folders[key]!.name)).map((key) => [key, stored[key]!]);
    // Overlays the stored entries on the edited ones. If A and B were switched off and only A
    // could not be emptied, A is saved as it was before and B is saved as switched off.
    await store({ ...folders, ...Object.fromEntries(kept) });
  }

  // Switched-off folders only open the dialog here, and saving then waits for `drop`. If nothing
  // differs, nothing is sent.
  function submit(): void {
    const unwanted = droppedFolders(stored, folders);
    if (unwanted.length > 0) setDropped(unwanted);
    else if (hasChanged(stored, folders) || hideReports !== areReportsHidden) void store();
  }

  return (
    <>
      <PanelBody inert={isSaving}>
        <SpecialFoldersEditor
          isStored
          folders={folders}
          canCreate={capabilityCreateSpecialUse}
          onChange={(next) => edit(next, hideReports)}
        />
        <ReportsTick isOn={hideReports} onChange={(isOn) => edit(folders, isOn)} />
      </PanelBody>
      <DialogButtonRow acceptAction={submit} disabled={isSaving} cancelTitle="Отмена" cancelAction={cancel} />
      {isSaving && <LoadingOverlay variant="absolute" disableBackground />}
      <DropFoldersDialog
        names={dropped.map((key) => folders[key]!.name)}
        close={() => setDropped([])}
        drop={(areLettersKept) => void drop(areLettersKept)}
      />
    </>
  );
}
