import Button from '@mui/material/Button';
import { ImagePlus } from 'lucide-react';
import { type FormEvent, useId, useRef, useState } from 'react';
import { requestMain } from '../../store/requests/requestMain';
import type { ErrorMsg } from '../../types/errors';
import type { InlineImageRequest } from '../../types/fileRequests';
import { AppIconButton } from '../common/actions/AppIconButton';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';
import { DialogFrame } from '../common/dialogs/DialogFrame';
import { FieldRow } from '../common/fields/FieldRow';
import { InputField } from '../common/fields/InputField';
import type { TextEditor } from './editorOf';

/** The letter or the mail signature that a picture is stored for. */
export type PictureOwner = Omit<InlineImageRequest, 'url'>;

interface InsertImageDialogProps {
  /** The text that the picture is inserted into. */
  readonly text: TextEditor;
  readonly owner: PictureOwner;
  /** Called when the picture is stored, and awaited before it is inserted into the text. */
  readonly onStored?: (cid: string) => Promise<void>;
}

const EMPTY = { url: '', height: '', width: '' };

const inPixels = (size: string | number): string | null => (size ? `${size}px` : null);

/** A button that asks for a picture, stores it and inserts it into the text. */
export function InsertImageDialog({ text, owner, onStored }: InsertImageDialogProps) {
  const form = useId();
  const [isOpen, setIsOpen] = useState(false);
  const [fields, setFields] = useState(EMPTY);
  const [error, setError] = useState<string>();
  const [isWaiting, setIsWaiting] = useState(false);
  const [hasNotice, setHasNotice] = useState(false);
  const { url, height, width } = fields;
  /** Identifies the current request, so that a picture that arrives after the dialog was closed is ignored. */
  const request = useRef<symbol>(undefined);

  function close(): void {
    request.current = undefined;
    setIsWaiting(false);
    setIsOpen(false);
    setHasNotice(false);
    setFields(EMPTY);
    setError(undefined);
  }

  function change(part: Partial<typeof EMPTY>): void {
    setFields((before) => ({ ...before, ...part }));
    if (part.url !== undefined) setError(undefined);
  }

  async function choose(): Promise<void> {
    setError(undefined);
    // Errors are logged in the journal, and the address stays unchanged.
    const path = await requestMain('getInlneAttachPath').catch(() => undefined);
    if (path) change({ url: path });
  }

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    // Otherwise React would also submit the form around this component, if there is one.
    event.stopPropagation();
    if (isWaiting) return;
    if (!url.trim()) {
      setError('Введите ссылку');
      return;
    }
    const own = (request.current = Symbol());
    setIsWaiting(true);
    try {
      const cid = await requestMain('addInlineAttachmentForMessage', { ...owner, url });
      if (request.current !== own) return;
      await onStored?.(cid);
      if (request.current !== own) return;
      const src = `cid:${cid}`;
      // A picture with a typed height keeps its proportions only without a width.
      const shownWidth = width || height ? width : await text.widthOfPicture(src);
      if (request.current !== own) return;
      const attrs = { src, alt: 'Image', height: inPixels(height), width: inPixels(shownWidth) };
      text.editor.chain().focus().insertContent({ type: 'image', attrs }).run();
      close();
    } catch (caught) {
      if (request.current !== own) return;
      setIsWaiting(false);
      setError((caught as readonly ErrorMsg[])[0]?.text);
      setHasNotice(true);
    }
  }

  return (
    <>
      <AppIconButton
        title="Добавить изображение"
        icon={<ImagePlus size={18} />}
        clickAction={() => setIsOpen(true)}
      />
      <DialogFrame
        isOpen={isOpen}
        close={close}
        closesByButtons
        title="Добавить изображение"
        actions={
          <>
            <Button variant="outlined" onClick={close}>
              Отмена
            </Button>
            <Button variant="contained" type="submit" form={form} loading={isWaiting}>
              Вставить
            </Button>
          </>
        }
      >
        <form id={form} onSubmit={(event) => void submit(event)}>
          <InputField
            label="Изображение"
            placeholder="Ссылка на изображение"
            value={url}
            error={error}
            autoFocus
            endAdornment={
              <Button variant="text" onClick={() => void choose()} sx={{ flexShrink: 0 }}>
                Выбрать путь
              </Button>
            }
            onChange={(value) => change({ url: value })}
          />
          <FieldRow>
            <InputField
              label="Высота изображения"
              value={height}
              width={1}
              onChange={(value) => change({ height: value })}
            />
            <InputField
              label="Ширина изображения"
              value={width}
              width={1}
              onChange={(value) => change({ width: value })}
            />
          </FieldRow>
        </form>
      </DialogFrame>
      <ConfirmDialog
        showDialog={hasNotice}
        closeDialog={() => setHasNotice(false)}
        title="Уведомление"
        messages={[`Не удалось добавить файл .../${url.slice(url.lastIndexOf('/') + 1)}`]}
        successText="Отменить"
        successAction={close}
      />
    </>
  );
}
