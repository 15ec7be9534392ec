/*
 * Shows the files attached to one letter, with their number and total size, and lets the user open
 * or remove them. The files are read from the store under the letter's `index`. A removal is only
 * dispatched, and the rows change when the store does. While `filesToCome` has an entry for the
 * letter, the header also shows progress and a button that gives up the pending files. Without
 * files and without such an entry, nothing is rendered.
 */
import { styled } from '@mui/material/styles';
import CircularProgress from '@mui/material/CircularProgress';
import { X } from 'lucide-react';
import { memo } from 'react';
import { bytesToSize, getDeclination } from '../../shared/text/format';
import { showDirectionMarks } from '../../shared/text/showDirectionMarks';
import { giveUpFiles } from '../../store/mail/drafts/attachFiles';
import { openAttachedFile } from '../../store/mail/letters/openAttachments';
import { messagesActions } from '../../store/mail/messagesSlice';
import type { AttachedFile } from '../../store/mail/messagesState';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { AppIconButton } from '../common/actions/AppIconButton';
import { EllipsisFileName } from '../common/text/EllipsisFileName';
import { FileTypeIcon } from '../common/icons/FileTypeIcon';
import { LinkButton } from '../common/actions/LinkButton';
import { LazyRender } from '../common/panels/LazyRender';
import { useTabRoute } from '../shell/tabPlace';

/**
 * Height of a row in pixels, shared by the styles and by `LazyRender`, so that the space kept for
 * a row agrees with its real height. The list shows at most 3 * 34 = 102 pixels and scrolls beyond
 * that.
 */
const ROW = 34;

const List = styled('section')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  flexDirection: 'column',
  // In a low window, the text of the letter shrinks first. When it has its minimum height, the list of files shrinks, so that the
  // buttons below stay visible.
  minHeight: 40,
  overflow: 'hidden',
  padding: '0 24px 12px 60px',
  backgroundColor: look.surface.paper,
  '& header': {
    display: 'flex',
    flexShrink: 0,
    gap: 24,
    padding: '12px 0 8px',
    borderTop: `1px solid ${look.line.strong}`,
    fontWeight: 600,
  },
  '& .to-come': { display: 'flex', alignItems: 'center', gap: 8, fontWeight: 400 },
  '& .files': { minHeight: 0, maxHeight: 3 * ROW, overflowY: 'auto' },
  '& .file': { display: 'flex', alignItems: 'center', gap: 10, minHeight: ROW },
  '& .name': { all: 'unset', minWidth: 0, cursor: 'pointer', '&:hover': { color: palette.info.main } },
  '& .name:focus-visible': { outline: `${look.focus.width}px solid ${look.focus.color}` },
  '& .size': { flexShrink: 0, color: palette.text.secondary },
}));

/**
 * One shared array for letters without attachments. A new `[]` in the selector would be a
 * different reference at each run, so the component would render again although nothing changed.
 */
const NONE: readonly AttachedFile[] = [];

/**
 * Attachments of a letter, without the pictures in its text. Memoized, so that typing in the letter does not render them again.
 */
export const AttachedFilesList = memo(function AttachedFilesList({ index }: { readonly index: string }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const attached = useAppSelector(({ messages }) => messages.attachedFiles[index] ?? NONE);
  // `place` is taken before the filter, so it counts the pictures in the text, too. If a picture
  // is at 0 and a document at 1, the document is the first visible row but keeps place 1, and that
  // is the number `remove` sends. Numbering after the filter would point to the picture.
  const files = attached.map((file, place) => ({ file, place })).filter(({ file }) => !file.contentId);
  // Only the presence of the key counts, whatever its value is.
  const areToCome = useAppSelector(({ messages }) => index in messages.filesToCome);
  // Must stay below the hooks, because React needs the same hooks in each render.
  if (files.length === 0 && !areToCome) return null;
  // A file of unknown size counts as 0, so the total can be lower than the real one. Pictures in
  // the text are not included.
  const size = files.reduce((sum, { file }) => sum + (file.size ?? 0), 0);
  // Takes a place in the whole `attached` array, or 'listed' from the button that removes
  // everything.
  const remove = (fileIndex: number | 'listed'): void =>
    void dispatch(messagesActions.deleteAttachedFiles({ index, fileIndex }));
  return (
    <List aria-label="Вложения">
      <header>
        {files.length > 0 && (
          <>
            {`${files.length} ${getDeclination(files.length, ['файл', 'файла', 'файлов'])} (${bytesToSize(size)})`}
            <LinkButton onClick={() => remove('listed')}>Удалить всё</LinkButton>
          </>
        )}
        {areToCome && (
          <>
            <span role="status" className="to-come">
              <CircularProgress size={14} aria-label="Загрузка" />
              Прикрепляются файлы…
            </span>
            <LinkButton onClick={() => giveUpFiles(index)}>Не прикреплять</LinkButton>
          </>
        )}
      </header>
      <div className="files">
        {files.map(({ file, place }) => (
          <LazyRender key={place} height={ROW}>
            <div className="file">
              <FileTypeIcon
                extension={file.extname ?? file.name.split('.').at(-1)}
                isSigned={Boolean(file.signProps?.length)}
              />
              <button
                className="name"
                type="button"
                aria-label={showDirectionMarks(file.name)}
                onClick={() => void dispatch(openAttachedFile(route, file, attached))}
              >
                <EllipsisFileName name={file.name} />
              </button>
              <span className="size">({bytesToSize(file.size ?? 0)})</span>
              <AppIconButton
                small
                title="Удалить вложение"
                name={`Удалить вложение: ${file.name}`}
                icon={<X size={16} />}
                clickAction={() => remove(place)}
              />
            </div>
          </LazyRender>
        ))}
      </div>
    </List>
  );
});
