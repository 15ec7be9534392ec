import { styled } from '@mui/material/styles';
import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react';
import { getEmail, personWithAddress } from '../../shared/mail/addresses';
import { timestampOf } from '../../shared/text/timestampOf';
import { findDropped } from '../../store/documents/addFiles';
import { attachFiles, hasAllFiles } from '../../store/mail/drafts/attachFiles';
import {
  type Answers,
  checkBeforeSending,
  checkCertificatesOf,
  type Checked,
  EMPTY_LETTER,
  type Obstacle,
  type RecipientChoice,
  type SendQuestion,
} from '../../store/mail/drafts/checkBeforeSending';
import { choiceOf } from '../../store/mail/drafts/recipientCertificates';
import { storePasted } from '../../store/mail/drafts/insertedPictures';
import { fingerprintAsShown } from '../../store/mail/drafts/fingerprintAsShown';
import {
  startAutosave,
  autosaveDraft,
  rememberDraft,
  saveDraftOnLeaving,
} from '../../store/mail/drafts/saveDraft';
import { sendLetter } from '../../store/mail/drafts/sendLetter';
import { signatureOf } from '../../store/mail/drafts/signature';
import { selectAccount } from '../../store/mail/accounts/mailAccountsSlice';
import { messagesActions } from '../../store/mail/messagesSlice';
import { findEditor, focusEditor, reportShownText, onEditorsChange } from '../../store/richText/openEditors';
import { type Agreement, saveAgreements } from '../../store/requests/agreements';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../store/state';
import { notifyFailure } from '../../store/user/notifyFailure';
import { tabSignal } from '../../store/user/tabSignals';
import { selectCommand } from '../../store/webApi/commandTabs';
import { focusShown } from '../common/keyboard/focusShown';
import { DialogButtonRow } from '../common/dialogs/DialogButtonRow';
import { Stacked } from '../common/layout';
import { LoadingOverlay } from '../common/dialogs/LoadingOverlay';
import { FileDropArea } from '../documents/FileDropArea';
import { offerLetterMenu } from '../letter/watchLetter';
import { RichText } from '../richText/RichText';
import { useTabKey, useTabRoute } from '../shell/tabPlace';
import { useCloseTab } from '../shell/useCloseTab';
import { AttachedFilesList } from './AttachedFilesList';
import { ChooseAddresseeDialog } from './ChooseAddresseeDialog';
import { ComposerToolbar } from './ComposerToolbar';
import { QuotedLetter } from './QuotedLetter';
import { LABELS, RecipientsHeader } from './RecipientsHeader';
import { SendQuestions } from './SendQuestions';
import { SignatureBlock } from './SignatureBlock';

const Paper = styled('div')(({ theme: { look } }) => ({
  flex: 1,
  display: 'flex',
  flexDirection: 'column',
  minHeight: 64,
  overflowY: 'auto',
  // Small, because the first paragraph has a margin, too.
  padding: '6px 0 16px',
  backgroundColor: look.surface.paper,
  cursor: 'text',
  '& > .text': { display: 'flex', flexShrink: 0, minHeight: 110, padding: '0 24px 12px 60px' },
  '& > .quoted': { flexShrink: 0, padding: '16px 24px 0 60px' },
}));

/**
 * Delay after a change before the letter is stored. It is short, because the system may end the browser when the user logs off.
 */
const NOTED_AFTER_MS = 500;

const HAS_CHANGED = {
  notice: 'Письмо изменилось, пока готовилось к отправке. Проверьте его и отправьте ещё раз',
};

/**
 * Returns the `obstacle` that keeps a letter from being sent, if there is one. `asked` is the fingerprint of the letter when the
 * user pressed "Отправить". If the letter has changed since, it is not sent, because the changes were not checked.
 */
const check =
  (
    index: string,
    answers: Answers,
    asked: string | undefined,
  ): AppThunk<Promise<Checked & { readonly obstacle?: Obstacle }>> =>
  async (dispatch, getState) => {
    const checked = await dispatch(checkCertificatesOf(index));
    const now = dispatch(fingerprintAsShown(index));
    // A file that is still being attached would be missing in the sent letter.
    const hasChanged = now && (now !== asked || index in getState().messages.filesToCome);
    const obstacle = hasChanged ? HAS_CHANGED : checkBeforeSending(getState(), index, answers, checked);
    return { ...checked, obstacle };
  };

/** Screen for writing a letter: a new one, an answer, or a draft. */
export function MessageComposer() {
  const dispatch = useAppDispatch();
  const index = useTabKey();
  const route = useTabRoute();
  const draft = useAppSelector(({ messages }) => messages.messageDrafts[index]);
  const isAbove = useAppSelector(
    (state) =>
      (state.messages.choosedSign[index] ?? signatureOf(selectAccount(state, draft?.message.profileId ?? 0)))
        ?.beforeText,
  );
  const close = useCloseTab();
  const [question, setQuestion] = useState<SendQuestion | RecipientChoice>();
  const [answers, setAnswers] = useState<Answers>({});
  /**
   * The user's choices among people who share an address, by the chosen recipient. They are stored only when the letter is sent,
   * so that the user can correct them.
   */
  const choices = useRef(new Map<string, Agreement>());
  const [isChecking, setIsChecking] = useState(false);
  const [isSending, setIsSending] = useState(false);
  const isTextShown = useSyncExternalStore(onEditorsChange, () => findEditor(index) !== undefined);
  const isOrdered = useAppSelector(
    (state) => selectCommand(state, 'newLetter', index)?.parsedURL.isLocal === false,
  );
  // A letter that a web service has opened must not take the focus, because the user may be typing in another letter.
  const [beginsInText] = useState(() => !isOrdered && Boolean(draft?.message.To?.some(Boolean)));

  const begin = useEffectEvent(() => {
    dispatch(rememberDraft(index));
    dispatch(startAutosave(index));
  });
  const leave = useEffectEvent(() => void dispatch(saveDraftOnLeaving(index, route)));
  const note = useEffectEvent(() => void dispatch(autosaveDraft(index)));
  useEffect(() => {
    begin();
    return leave;
  }, []);
  useEffect(() => {
    const timer = setTimeout(note, NOTED_AFTER_MS);
    return () => clearTimeout(timer);
  }, [draft]);
  if (!draft) return null;

  async function send(agreed: Answers): Promise<void> {
    // Must come before the first `await`: if the user leaves the tab, its editor no longer passes on the text.
    reportShownText(index);
    const asked = dispatch(fingerprintAsShown(index));
    const visit = tabSignal(route);
    setIsChecking(true);
    const isWhole = await hasAllFiles(index);
    const { obstacle, encryptedFor = [] } = isWhole ? await dispatch(check(index, agreed, asked)) : {};
    setIsChecking(false);
    if (!isWhole) return;
    if (obstacle && 'notice' in obstacle) {
      const { notice: title, advice: text } = obstacle;
      dispatch(notifyFailure(route, [{ title, text, timestamp: timestampOf() }]));
      if (obstacle.isForNobody) focusShown(`[role=combobox][aria-label="${LABELS.To}"]`);
      return;
    }
    setQuestion(obstacle);
    if (obstacle) return;
    setIsSending(true);
    const isSent = await dispatch(sendLetter(index, route, encryptedFor, visit));
    setIsSending(false);
    if (!isSent) return;
    const made = encryptedFor.map(({ recipient }) => choices.current.get(recipient));
    void saveAgreements(made.filter((choice) => choice !== undefined));
    close();
  }

  async function agree({ question: to, subject, agreements = [] }: SendQuestion): Promise<void> {
    const agreed = { ...answers, [to]: subject };
    if (to === 'noPersonCert') dispatch(messagesActions.changeSendSigned({ index, value: false }));
    // The answer about an empty letter is not stored, so that the question is asked each time.
    else if (to !== 'isEmpty') setAnswers(agreed);
    // Save the answers about all doubtful certificates before the next check, or else it would ask again about some of them.
    await saveAgreements(agreements);
    // The user has just answered a question, so do not also ask whether the letter may be empty.
    await send({ ...agreed, isEmpty: EMPTY_LETTER.subject });
  }

  function choose({ recipient, candidates }: RecipientChoice, name: string): void {
    const by = personWithAddress(name, getEmail(recipient));
    choices.current.set(by, choiceOf(recipient, candidates, name));
    dispatch(messagesActions.replaceRecipient({ index, entry: recipient, by }));
    void send(answers);
  }

  const { message, isTextSeen, isResend, isQuoteSeen } = draft;
  return (
    <FileDropArea
      invitation="Перетащите файлы сюда"
      // Files that are dropped while the letter is being sent would not be sent with it.
      onDrop={
        isSending
          ? undefined
          : (dropped) => void dispatch(attachFiles(index, route, () => findDropped(dropped)))
      }
    >
      <Stacked>
        <RecipientsHeader index={index} />
        <ComposerToolbar index={index} />
        <Paper
          onContextMenu={offerLetterMenu}
          onClick={({ target, currentTarget }) => {
            // The user has just selected text: keep the selection.
            if (getSelection()?.isCollapsed === false) return;
            const element = target as Element;
            // The empty space around the texts was clicked.
            if (element === currentTarget || element.parentElement === currentTarget)
              focusEditor(index, 'end');
            // The details of the certificate were clicked. They cannot be edited, so typing continues in the text of the letter.
            else if (element.closest('.signed') && !element.closest('button')) focusEditor(index);
          }}
        >
          {isAbove && <SignatureBlock index={index} />}
          <div className="text">
            <RichText
              editorKey={index}
              label="Текст письма"
              autoFocus={beginsInText}
              html={message.content ?? ''}
              isOwn={isTextSeen}
              previewId={message.id || undefined}
              storePicture={(address) => dispatch(storePasted(index, address))}
              onChange={({ html, text }) =>
                dispatch(messagesActions.saveMessageText({ index, text, textHtml: html }))
              }
            />
          </div>
          {!isAbove && <SignatureBlock index={index} />}
          {isResend && <QuotedLetter index={index} />}
        </Paper>
        <AttachedFilesList index={index} />
        <DialogButtonRow
          reverseButtonsOrder={false}
          cancelTitle="Отменить"
          cancelAction={close}
          acceptTitle="Отправить"
          disabled={isChecking || isSending || !isTextShown || (isResend && !isQuoteSeen)}
          acceptAction={() => void send(answers)}
        />
      </Stacked>
      <SendQuestions
        question={question && 'question' in question ? question : undefined}
        agree={(agreed) => void agree(agreed)}
        close={() => setQuestion(undefined)}
      />
      <ChooseAddresseeDialog
        choice={question && 'candidates' in question ? question : undefined}
        choose={choose}
        close={() => setQuestion(undefined)}
      />
      {isSending && <LoadingOverlay message="Отправка письма..." />}
    </FileDropArea>
  );
}
