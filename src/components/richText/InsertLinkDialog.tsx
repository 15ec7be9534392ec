/*
 * Lets the user add, change or remove a link at the cursor or over the selection. `placeOf`
 * decides which range is meant. It is asked on opening, to fill the fields, and again on
 * submitting, so the range comes from the current document and not from the state of the dialog.
 * `submit` obtains the final address from `hrefOf`, and `setLink` writes text and link in one
 * chain.
 */
import Button from '@mui/material/Button';
import { type Editor, getMarkRange } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import { Link, Unlink } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import { AppIconButton } from '../common/actions/AppIconButton';
import { DialogFrame } from '../common/dialogs/DialogFrame';
import { InputField } from '../common/fields/InputField';
import { hrefOf } from './hrefOf';

/** Returns the position, text and address of the link at the cursor, or of the selection if there is no link. */
function placeOf({ state }: Editor) {
  const { selection, schema, doc } = state;
  const found = getMarkRange(selection.$from, schema.marks.link!);
  // A selection that begins right after a link is not part of it.
  const link = found && (selection.empty || found.to > selection.from) ? found : undefined;
  // With a link from 5 to 9, a selection from 7 to 12 gives 5 to 9, so the part outside the link
  // is left out. A selection from 9 to 12 stays as it is.
  const { from, to } = link ?? selection;
  const mark = link && doc.nodeAt(from)?.marks.find(({ type }) => type.name === 'link');
  return { from, to, text: doc.textBetween(from, to, ' '), address: String(mark?.attrs.href ?? '') };
}

/**
 * `address` is the address as typed, which becomes the visible text if `entered`, the text field,
 * is empty.
 */
function setLink(editor: Editor, href: string, address: string, entered: string): void {
  const { from, to, text: before } = placeOf(editor);
  // A range without text, such as a selected picture. If the text field is empty too, `text`
  // equals `before`, so nothing is replaced and the picture itself gets the link.
  const isPicture = from < to && !before;
  const text = entered || (isPicture ? before : address);
  // Unchanged text keeps `to`, because paragraphs take up positions too: "ab" and "cd" from 1 to 7
  // read "ab cd", and 1 + 5 would end one short.
  const end = text === before ? to : from + text.length;
  // `setLink` marks the selection, so the range is selected first. The last step leaves only a
  // cursor at its end.
  editor
    .chain()
    .focus()
    .command(({ tr }) => {
      if (text !== before) tr.insertText(text, from, to);
      return true;
    })
    .setTextSelection({ from, to: end })
    .setLink({ href })
    .setTextSelection(end)
    .run();
}

const EMPTY = { address: '', text: '', error: undefined as string | undefined };

/** Two buttons: one asks for a link and inserts it into the text, the other removes the link at the cursor. */
export function InsertLinkDialog({ editor }: { readonly editor: Editor }) {
  const form = useId();
  const [isOpen, setIsOpen] = useState(false);
  const [{ address, text, error }, setFields] = useState(EMPTY);
  const isInLink = useEditorState({ editor, selector: ({ editor: watched }) => watched.isActive('link') });

  function close(): void {
    setIsOpen(false);
    setFields(EMPTY);
  }

  function submit(event: FormEvent): void {
    event.preventDefault();
    // Otherwise React would also submit the form around this component, if there is one.
    event.stopPropagation();
    const entered = address.trim();
    const href = hrefOf(entered, placeOf(editor).address);
    if (!href) {
      const fault = entered ? 'Некорректный формат ссылки' : 'Введите ссылку';
      // Keeps the dialog open with what was typed. Editing the address clears the message, editing
      // the text does not.
      setFields((fields) => ({ ...fields, error: fault }));
      return;
    }
    setLink(editor, href, entered, text);
    close();
  }

  return (
    <>
      <AppIconButton
        title="Вставить ссылку"
        icon={<Link size={18} />}
        isOn={isInLink}
        clickAction={() => {
          const place = placeOf(editor);
          setFields({ ...EMPTY, address: place.address, text: place.text });
          setIsOpen(true);
        }}
      />
      <AppIconButton
        title="Удалить ссылку"
        icon={<Unlink size={18} />}
        disabled={!isInLink}
        clickAction={() => editor.chain().focus().extendMarkRange('link').unsetLink().run()}
      />
      <DialogFrame
        isOpen={isOpen}
        close={close}
        closesByButtons
        title="Вставить ссылку"
        actions={
          <>
            <Button variant="outlined" onClick={close}>
              Отмена
            </Button>
            <Button variant="contained" type="submit" form={form}>
              Вставить
            </Button>
          </>
        }
      >
        <form id={form} onSubmit={submit} style={{ display: 'grid', gap: 8 }}>
          <InputField
            label="Адрес ссылки"
            value={address}
            error={error}
            autoFocus
            onChange={(value) => setFields({ address: value, text, error: undefined })}
          />
          <InputField
            label="Текст ссылки"
            value={text}
            onChange={(value) => setFields({ address, text: value, error })}
          />
        </form>
      </DialogFrame>
    </>
  );
}
