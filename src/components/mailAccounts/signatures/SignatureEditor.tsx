/*
 * Edits one signature of an account: its name, its text and two options. Each control passes only
 * the fields it changes to `onChange`, and the ticks are drawn from `signature`, so the owner must
 * pass the changed signature back in. The toolbar and the text field are separate components that
 * are joined by the same editor key. Only the name keeps a local copy here, so that typing stays
 * immediate while storing waits.
 */
import { styled } from '@mui/material/styles';
import { useEffect, useEffectEvent, useState } from 'react';
import type { MailSignature } from '../../../types/mailAccount';
import { InputField } from '../../common/fields/InputField';
import { TickLine } from '../../common/fields/TickLine';
import { RichText, RichTextToolbar } from '../../richText/RichText';
import { editorKey } from './signatures';

/** Pause in typing after which the name is stored. The editor for the text waits equally long. */
const PAUSE_MS = 500;

const Editor = styled('div')(({ theme: { look } }) => ({
  flex: 1,
  minWidth: 0,
  display: 'flex',
  flexDirection: 'column',
  padding: '16px 24px',
  overflowY: 'auto',
  '& > .text': {
    flex: '1 0 160px',
    display: 'flex',
    maxHeight: 480,
    margin: '8px 0',
    padding: '0 12px',
    overflowY: 'auto',
    border: `1px solid ${look.line.field}`,
    borderRadius: look.radius.control,
  },
}));

interface SignatureEditorProps {
  readonly accountId: number;
  readonly signature: MailSignature;
  /** The signature was just added, so its name gets the focus. */
  readonly isNew: boolean;
  /**
   * Gets only the changed fields, such as `{ default: true }`, so the receiver must merge them
   * into the signature.
   */
  readonly onChange: (changes: Partial<MailSignature>) => void;
}

export function SignatureEditor({ accountId, signature, isNew, onChange }: SignatureEditorProps) {
  const { id, name, signTextHtml, default: isDefault = false, addBeforeText = false, isTextSeen } = signature;
  // Account 3 and signature "a1" give "sign:3:a1". `releaseSignatures` builds the same key to
  // release this editor, so both must use `editorKey`.
  const key = editorKey(accountId, id);
  return (
    <Editor>
      <NameField name={name} isNew={isNew} onChange={(typed) => onChange({ name: typed })} />
      <RichTextToolbar
        editorKey={key}
        kind="signature"
        pictureOwner={{ isNewMessage: false, mailAccountId: accountId, signId: id }}
      />
      <div className="text">
        <RichText
          editorKey={key}
          label="Текст подписи"
          html={signTextHtml}
          isOwn={isTextSeen}
          onChange={({ html }) => onChange({ signTextHtml: html, isTextSeen: true })}
        />
      </div>
      <TickLine label="По умолчанию" checked={isDefault} onChange={() => onChange({ default: !isDefault })} />
      <TickLine
        label="Добавлять перед цитируемым текстом в ответных письмах"
        checked={addBeforeText}
        onChange={() => onChange({ addBeforeText: !addBeforeText })}
      />
    </Editor>
  );
}

interface NameFieldProps {
  readonly name: string;
  readonly isNew: boolean;
  readonly onChange: (name: string) => void;
}

/** Calls `onChange` only after a pause or when the field loses the focus, because each change is stored and starts a sync. */
function NameField({ name, isNew, onChange }: NameFieldProps) {
  // `name` is only the starting value. The field does not follow later changes of it, so showing
  // another signature needs a new instance.
  const [typed, setTyped] = useState(name);
  // The comparison keeps the timer that starts on mount from storing an unchanged name.
  const handOver = (): void => {
    if (typed !== name) onChange(typed);
  };
  const leave = (): void => {
    if (typed.trim()) handOver();
  };
  // Reads the latest text, name and callback when the timer fires. As dependencies of the effect,
  // they would restart the pause on renders without typing.
  const afterPause = useEffectEvent(handOver);
  // Each change cancels the previous timer: with "a" typed at 0 ms and "b" at 300 ms, one call
  // follows at 800 ms with "ab".
  useEffect(() => {
    const timer = setTimeout(() => afterPause(), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [typed]);
  const atEnd = useEffectEvent(leave);
  // The cleanup runs on unmount. The timer is cancelled then too, so a name typed less than 500 ms
  // earlier would otherwise be lost.
  useEffect(() => () => atEnd(), []);
  return (
    <InputField
      label="Название подписи"
      placeholder="Название подписи"
      autoFocus={isNew}
      value={typed}
      error={typed.trim() ? undefined : 'Укажите название подписи'}
      inputProps={{ onBlur: leave }}
      onChange={setTyped}
    />
  );
}
