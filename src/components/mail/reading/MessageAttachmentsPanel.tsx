/*
 * Lists the files attached to a letter and lets the user save or open them, one by one or all at
 * once. The files come from the store by the letter's id, and the work on them is dispatched with
 * the route of the tab. A single `menu` state serves both the menu of all files and that of one
 * file: whether it holds a file decides which actions are listed and what they act on.
 */
import { styled } from '@mui/material/styles';
import { ChevronDown, ChevronUp } from 'lucide-react';
import { useState } from 'react';
import { bytesToSize, getDeclination } from '../../../shared/text/format';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import {
  importAttachedContacts,
  openAttachments,
  saveAttachments,
} from '../../../store/mail/letters/openAttachments';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { MailMessage } from '../../../types/mailMessage';
import type { ListedAttachment } from '../../../types/messageAttachment';
import { ActionMenu, type MenuAction } from '../../common/actions/ActionMenu';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisFileName } from '../../common/text/EllipsisFileName';
import { FileTypeIcon } from '../../common/icons/FileTypeIcon';
import { LinkButton } from '../../common/actions/LinkButton';
import { LazyRender } from '../../common/panels/LazyRender';
import { useTabRoute } from '../../shell/tabPlace';

/**
 * Used for both the style of a file's row and the height given to `LazyRender`, so that the two
 * agree on the space a file takes.
 */
const ROW = 34;

const Panel = styled('section')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  padding: '12px 0',
  borderTop: `1px solid ${look.line.strong}`,
  borderBottom: `1px solid ${look.line.strong}`,
  marginBottom: 16,
  '& > .all': { display: 'flex', gap: 24, marginBottom: 8 },
  '& > .all button': { display: 'inline-flex', alignItems: 'center', gap: 6 },
  '& .file': { display: 'flex', alignItems: 'center', gap: 10, minHeight: ROW },
  '& .file > svg': { flexShrink: 0 },
  '& .name': { all: 'unset', minWidth: 0, cursor: 'pointer', '&:hover': { color: palette.info.main } },
  '& .name:focus-visible': { outline: `${look.focus.width}px solid ${look.focus.color}` },
  '& .size': { flex: 1, flexShrink: 0, color: palette.text.secondary, whiteSpace: 'nowrap' },
}));

/**
 * Number of files listed until the user asks for the rest.
 */
const FIRST = 3;
/**
 * One shared array for letters without an entry. A new `[]` inside the selector would be another
 * reference at each call, and the panel would be rendered again after unrelated changes of the
 * store.
 */
const NONE: readonly ListedAttachment[] = [];

/**
 * Takes what follows the last dot: "act.tar.gz" gives "gz". A name without a dot is returned
 * whole, and an empty one stays empty.
 */
const extensionOf = (name = ''): string => name.split('.').at(-1) ?? '';

/** Attachments of a letter, without the pictures that its text shows. */
export function MessageAttachmentsPanel({ letter }: { readonly letter: MailMessage }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const stored = useAppSelector(({ messages }) => messages.attachFiles[letter.id] ?? NONE);
  const [showsAll, setShowsAll] = useState(false);
  const [menu, setMenu] = useState<{ readonly anchor: HTMLElement; readonly file?: ListedAttachment }>();
  const files = stored.filter(({ contentId }) => !contentId);
  // With 5 files this is 2, and the link offers two more. With three files or fewer it is 0 or
  // negative, and the link is not drawn.
  const others = files.length - FIRST;
  // Stays below the hooks, because React needs the same hooks to run at each render, also while
  // the letter has no files to list.
  if (files.length === 0) return null;

  // Accompanies each call of `openAttachments`, even for a single file, so that it also gets the
  // other listed files and whether the letter was decrypted.
  const ofLetter = { files, wasEncrypted: letter.isDecrypted };
  // The menu acts on the file whose button has opened it, or on all files if it was opened from
  // the links above the list.
  const chosen = menu?.file ? [menu.file] : files;
  const into: readonly MenuAction[] = [
    {
      text: 'Подпись и шифрование',
      action: () => void dispatch(openAttachments(route, chosen, 'sign', ofLetter)),
    },
    {
      text: 'Проверка и расшифрование',
      action: () => void dispatch(openAttachments(route, chosen, 'verify', ofLetter)),
    },
  ];
  const ofFile: readonly MenuAction[] = [
    { text: 'Скачать файл', action: () => void dispatch(saveAttachments(route, chosen)) },
    ...into,
    ...(menu?.file?.filename?.endsWith('.vcf')
      ? [
          {
            text: 'Импортировать vCard',
            // The item exists only if `menu.file` has a name ending in ".vcf", so the file is
            // certain here. TypeScript does not carry that check into the callback, hence the `!`.
            action: () => void dispatch(importAttachedContacts(route, menu.file!)),
          },
        ]
      : []),
  ];
  return (
    <Panel aria-label="Вложения">
      <div className="all">
        <LinkButton onClick={() => void dispatch(saveAttachments(route, files))}>Скачать все</LinkButton>
        <LinkButton onClick={({ currentTarget }) => setMenu({ anchor: currentTarget as HTMLElement })}>
          Открыть в <ChevronDown size={16} />
        </LinkButton>
        {others > 0 && (
          <LinkButton onClick={() => setShowsAll(!showsAll)}>
            {`Еще ${others} ${getDeclination(others, ['файл', 'файла', 'файлов'])}`}
            {showsAll ? <ChevronUp size={16} /> : <ChevronDown size={16} />}
          </LinkButton>
        )}
      </div>
      {files.slice(0, showsAll ? undefined : FIRST).map((file, place) => (
        <LazyRender key={file.id} height={ROW} isNear={place < FIRST}>
          <div className="file">
            <FileTypeIcon extension={extensionOf(file.filename ?? '')} />
            <button
              className="name"
              type="button"
              aria-label={showDirectionMarks(file.filename ?? '')}
              onClick={() => void dispatch(openAttachments(route, [file], 'system', ofLetter))}
            >
              <EllipsisFileName name={file.filename ?? ''} />
            </button>
            <span className="size">({bytesToSize(file.size ?? 0)})</span>
            <AppIconButton
              small
              title="Действия"
              name={`Действия: ${file.filename}`}
              icon={<ChevronDown size={16} />}
              clickAction={({ currentTarget }) => setMenu({ anchor: currentTarget, file })}
            />
          </div>
        </LazyRender>
      ))}
      <ActionMenu
        list={menu?.file ? ofFile : into}
        anchor={menu?.anchor ?? null}
        close={() => setMenu(undefined)}
      />
    </Panel>
  );
}
