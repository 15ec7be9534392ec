/*
 * Lets the user add, choose, edit and delete the signatures of an account, with the list beside
 * the editor. Changes go through `change`, which derives a new list from the one in the store and
 * saves it. `edit` also keeps each text in `unsaved` until it is stored, and the editor gets that
 * text in preference to the stored one. A refused text therefore stays visible and counts as an
 * unsaved change.
 */
import Button from '@mui/material/Button';
import { styled } from '@mui/material/styles';
import { PenLine, Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { selectAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { saveMailAccountSettings } from '../../../store/mail/accounts/saveMailAccountSettings';
import { releaseEditor } from '../../../store/richText/openEditors';
import { useAppDispatch } from '../../../store/state';
import type { MailSignature } from '../../../types/mailAccount';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { SideBySide } from '../../common/layout';
import { PanelEntry, PanelList } from '../../common/panels/PanelList';
import { useTabRoute } from '../../shell/tabPlace';
import { useUnsavedChanges } from '../../shell/useUnsavedChanges';
import { DeleteItemDialog } from '../DeleteItemDialog';
import { useAccount } from '../useAccount';
import { SignatureEditor } from './SignatureEditor';
import { changeSignature, editorKey, MOST_SIGNATURES, newSignature } from './signatures';

/**
 * The button of an entry is hidden by opacity, so it keeps its place and can still receive the
 * focus, which makes it visible again.
 */
const Side = styled('div')(({ theme: { look } }) => ({
  flexShrink: 0,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'flex-start',
  gap: 12,
  width: 360,
  padding: `16px 0 0 ${look.size.textStart}px`,
  borderRight: `1px solid ${look.line.soft}`,
  overflowY: 'auto',
  '& > ul': { alignSelf: 'stretch' },
  '& li > .entry': { paddingLeft: 8 },
  '& li:not(:hover, :focus-within) > .entry + *': { opacity: 0 },
}));

interface UnsavedText {
  readonly html: string;
  readonly isRefused: boolean;
}

/** List and editor of an account's mail signatures. Every change is stored at once. */
export function MailSignaturesTab({ accountId }: { readonly accountId: number }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { account } = useAccount(accountId);
  const signatures = account.mailAccountSignParams ?? [];
  // Evaluated at the first rendering only: the default signature, otherwise the first, otherwise
  // none.
  const [chosen, setChosen] = useState(() => (signatures.find((one) => one.default) ?? signatures[0])?.id);
  const [added, setAdded] = useState<string>();
  // Becomes undefined when the chosen signature is no longer in the list, and then no editor is
  // rendered.
  const shown = signatures.find(({ id }) => id === chosen);
  /** Id of the signature that the user wants to delete. */
  const [asked, setAsked] = useState<string>();

  /**
   * Texts that are being stored or could not be stored (`isRefused`). After a failure, `account` has the old text again, but the
   * editor keeps the new one.
   */
  const [unsaved, setUnsaved] = useState<Readonly<Record<string, UnsavedText>>>({});
  // Goes through the existing signatures, so a refused text of a deleted one no longer counts.
  useUnsavedChanges(signatures.some(({ id }) => unsaved[id]?.isRefused));

  /**
   * Changes the current list, not the rendered one, because an editor reports its last changes after another signature is
   * selected.
   */
  const change = (next: (list: readonly MailSignature[]) => readonly MailSignature[]): Promise<boolean> =>
    dispatch((_, getState) => {
      const now = selectAccount(getState(), accountId)?.mailAccountSignParams ?? [];
      return dispatch(saveMailAccountSettings(route, accountId, { mailAccountSignParams: next(now) }));
    });

  async function edit(id: string, changes: Partial<MailSignature>): Promise<void> {
    // A change without text takes the unsaved text along. Renaming a signature after its text was
    // refused thus tries to store both. If no text is waiting, the change is simply saved.
    const { signTextHtml = unsaved[id]?.html } = changes;
    if (signTextHtml === undefined) return void change((list) => changeSignature(list, id, changes));
    // Keeps `isRefused` during another attempt, so the unsaved state does not vanish before the
    // text is really stored. The identity of this object also marks the attempt.
    const text = { html: signTextHtml, isRefused: unsaved[id]?.isRefused ?? false };
    setUnsaved((before) => ({ ...before, [id]: text }));
    const isStored = await change((list) => changeSignature(list, id, { ...changes, signTextHtml }));
    setUnsaved((before) => {
      const { [id]: now, ...others } = before;
      // A later edit has put its own object here, so the result of this older attempt must neither
      // remove nor mark it.
      if (now !== text) return before;
      return isStored ? others : { ...others, [id]: { ...text, isRefused: true } };
    });
  }

  function add(): void {
    // The button stays enabled at the maximum, and pressing it then has no effect.
    if (signatures.length >= MOST_SIGNATURES) return;
    const signature = newSignature(signatures);
    void change((list) => [...list, signature]);
    setChosen(signature.id);
    // Tells the editor that this signature is new. Only the one added last since mounting is
    // treated so.
    setAdded(signature.id);
  }

  function remove(removed: string): void {
    void change((list) => list.filter(({ id }) => id !== removed));
    // Uses the same key as the editor of this signature, made of the account and the signature id.
    releaseEditor(editorKey(accountId, removed));
  }

  return (
    <SideBySide>
      <Side>
        <Button variant="outlined" startIcon={<Plus size={18} />} onClick={add}>
          Добавить подпись
        </Button>
        <PanelList aria-label="Подписи">
          {signatures.map(({ id, name }) => (
            <PanelEntry
              key={id}
              icon={PenLine}
              title={name}
              isChosen={id === chosen}
              choose={() => setChosen(id)}
            >
              <AppIconButton title="Удалить подпись" icon={<Trash2 />} clickAction={() => setAsked(id)} />
            </PanelEntry>
          ))}
        </PanelList>
        <DeleteItemDialog
          head="подписи"
          message="подпись"
          showDialog={asked !== undefined}
          closeDialog={() => setAsked(undefined)}
          onClick={() => remove(asked!)}
        />
      </Side>
      {shown && (
        <SignatureEditor
          key={shown.id}
          accountId={accountId}
          signature={{ ...shown, signTextHtml: unsaved[shown.id]?.html ?? shown.signTextHtml }}
          isNew={shown.id === added}
          onChange={(changes) => void edit(shown.id, changes)}
        />
      )}
    </SideBySide>
  );
}
