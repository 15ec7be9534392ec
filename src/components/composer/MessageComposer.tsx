import { styled } from '@mui/material/styles';
import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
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
import { storePasted } from '../../store/mail/drafts/insertedPictures';
import { readAsShown } from '../../store/mail/drafts/readAsShown';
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
import { findEditor, focusEditor, handOverText, onEditorsChange } from '../../store/richText/openEditors';
import { saveAgreements } from '../../store/requests/agreements';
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
  // The first paragraph brings a gap of its own.
  padding: '6px 0 16px',
  backgroundColor: look.surface.paper,
  cursor: 'text',
  '& > .text': { display: 'flex', flexShrink: 0, minHeight: 110, padding: '0 24px 12px 60px' },
  '& > .quoted': { flexShrink: 0, padding: '16px 24px 0 60px' },
}));

/** Whoever ends his session has stopped writing just before, and the end may take the browser first. */
const NOTED_AFTER_MS = 500;

const HAS_CHANGED = {
  notice: 'Письмо изменилось, пока готовилось к отправке. Проверьте его и отправьте ещё раз',
};

/** `asked` is what the user wanted to send. What he has changed since is not checked, and maybe only half written. */
const check =
  (
    index: string,
    answers: Answers,
    asked: string | undefined,
  ): AppThunk<Promise<Checked & { readonly obstacle?: Obstacle }>> =>
  async (dispatch, getState) => {
    const checked = await dispatch(checkCertificatesOf(index));
    const now = dispatch(readAsShown(index));
    // A file that was added since would be left behind.
    const hasChanged = now && (now !== asked || index in getState().messages.filesToCome);
    const obstacle = hasChanged ? HAS_CHANGED : checkBeforeSending(getState(), index, answers, checked);
    return { ...checked, obstacle };
  };

/** A letter that is being written: a new one, an answer, or a draft. */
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
  const [isChecking, setIsChecking] = useState(false);
  const [isSending, setIsSending] = useState(false);
  const isTextShown = useSyncExternalStore(onEditorsChange, () => findEditor(index) !== undefined);
  const isOrdered = useAppSelector(
    (state) => selectCommand(state, 'newLetter', index)?.parsedURL.isLocal === false,
  );
  // The letter of a web service comes when it will: whoever is typing in another one must not go on in this.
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
    // At once: in a tab that is left meanwhile nobody takes the text over.
    handOverText(index);
    const asked = dispatch(readAsShown(index));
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
    if (isSent) close();
  }

  async function agree({ question: to, subject, agreements = [] }: SendQuestion): Promise<void> {
    const agreed = { ...answers, [to]: subject };
    if (to === 'noPersonCert') dispatch(messagesActions.changeSendSigned({ index, value: false }));
    // An empty letter is asked about each time, and never after another question.
    else if (to !== 'isEmpty') setAnswers(agreed);
    // First, or else the next check would find a part of them and ask about the rest.
    await saveAgreements(agreements);
    await send({ ...agreed, isEmpty: EMPTY_LETTER.subject });
  }

  function choose({ recipient }: RecipientChoice, name: string): void {
    const by = personWithAddress(name, getEmail(recipient));
    dispatch(messagesActions.replaceRecipient({ index, entry: recipient, by }));
    void send(answers);
  }

  const { message, isTextSeen, isResend, isQuoteSeen } = draft;
  return (
    <FileDropArea
      invitation="Перетащите файлы сюда"
      // What is dropped on a letter that goes out just now would be left behind.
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
            // A selection that ends there is to stay.
            if (getSelection()?.isCollapsed === false) return;
            const element = target as Element;
            // The free paper around the texts.
            if (element === currentTarget || element.parentElement === currentTarget)
              focusEditor(index, 'end');
            // Lines that nobody can write in: what is typed next still belongs to the letter.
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
