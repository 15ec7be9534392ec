/*
 * Wraps its content in a box that takes files dragged from outside the page. The drag handlers
 * share one flag, which draws a dashed overlay and the invitation. A drop clears the flag and
 * passes the files on, either as they are to `onDrop` or, after the store has read them for the
 * current tab, to `onFiles`.
 */
import { styled } from '@mui/material/styles';
import { Paperclip } from 'lucide-react';
import { type DragEvent, type ReactNode, useState } from 'react';
import { readDroppedFiles } from '../../store/documents/addFiles';
import { useAppDispatch } from '../../store/state';
import type { DocumentFileEntry } from '../../types/documents';
import { useTabRoute } from '../shell/tabPlace';

/**
 * Both overlays are positioned against this box and ignore the pointer, so that drag events keep
 * reaching the content below them.
 */
const Area = styled('div')(({ theme: { look, palette, typography } }) => ({
  position: 'relative',
  flex: 1,
  display: 'flex',
  flexDirection: 'column',
  minWidth: 0,
  minHeight: 0,
  '&.over::after': {
    content: '""',
    position: 'absolute',
    inset: 0,
    zIndex: 1,
    border: `2px dashed ${look.line.control}`,
    backgroundColor: look.row.ticked,
    opacity: 0.5,
    pointerEvents: 'none',
  },
  '& > .invitation': {
    ...typography.h6,
    position: 'absolute',
    inset: 0,
    zIndex: 2,
    display: 'grid',
    placeItems: 'center',
    pointerEvents: 'none',
    '& > span': {
      display: 'flex',
      alignItems: 'center',
      gap: 12,
      padding: '16px 24px',
      borderRadius: look.radius.floating,
      boxShadow: look.shadow.floating,
      backgroundColor: palette.background.paper,
    },
  },
}));

interface FileDropAreaProps {
  /** Gets all dropped files in one call. A folder is replaced by the files in it. */
  readonly onFiles?: (files: readonly DocumentFileEntry[]) => void;
  /** Gets the dropped files before they are read, instead of `onFiles`. Without either callback, nothing can be dropped. */
  readonly onDrop?: (dropped: readonly File[]) => void;
  /** Shown while files are dragged over the content. */
  readonly invitation?: string;
  readonly children: ReactNode;
}

/** Accepts files and folders that are dropped onto its content. */
export function FileDropArea({ onFiles, onDrop, invitation, children }: FileDropAreaProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const [isOver, setIsOver] = useState(false);

  // Undefined without `onFiles`, which lets `take` be undefined too. Reading is asynchronous, and
  // an empty result is not reported.
  const read =
    onFiles &&
    ((dropped: readonly File[]) =>
      void dispatch(readDroppedFiles(route, dropped)).then((files) => {
        if (files.length > 0) onFiles(files);
      }));
  const take = onDrop ?? read;
  const follow = (event: DragEvent): void => {
    // Drags of other things, such as selected text, keep their usual behaviour.
    if (!take || !event.dataTransfer.types.includes('Files')) return;
    // Browsers allow a drop only where the default action of these drag events is prevented.
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    setIsOver(true);
  };
  return (
    <Area
      className={isOver ? 'over' : undefined}
      onDragEnter={follow}
      onDragOver={follow}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        // This event also arrives when the pointer moves between elements inside the box.
        // `relatedTarget` is the element being entered, so the flag is cleared only if that lies
        // outside. It is null when the drag leaves the window, and `contains(null)` is false,
        // which clears the flag as well.
        if (!currentTarget.contains(relatedTarget as Node | null)) setIsOver(false);
      }}
      onDrop={(event) => {
        if (!take) return;
        // Otherwise the browser would handle the dropped file itself, for example by opening it.
        event.preventDefault();
        setIsOver(false);
        // The files are copied to an array at once, because drag data can be read only during the
        // event.
        take([...event.dataTransfer.files]);
      }}
    >
      {children}
      {isOver && invitation && (
        <div className="invitation">
          <span>
            <Paperclip size={20} />
            {invitation}
          </span>
        </div>
      )}
    </Area>
  );
}
