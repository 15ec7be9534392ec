/*
 * Fills a tab that has no files with a hint and two links. The first lets the user choose files
 * from the computer and hands them to `onFiles`. The second only opens the Archive panel through
 * the store; that panel adds documents to the tab by itself, so `onFiles` is not called for them.
 */
import Box from '@mui/material/Box';
import Link from '@mui/material/Link';
import Typography from '@mui/material/Typography';
import { Files } from 'lucide-react';
import { chooseFiles } from '../../store/documents/addFiles';
import { documentsActions } from '../../store/documents/documentsSlice';
import { useAppDispatch } from '../../store/state';
import type { DocumentFileEntry } from '../../types/documents';
import { useTabRoute } from '../shell/tabPlace';

/**
 * The values of `target` are keys of `documentTargets`, where `AddDocumentsPanel` finds out how to
 * add and remove files. A new value needs an entry there, or the panel opens without a list.
 */
interface FileDropZoneProps {
  /**
   * Tells the panel that adds files from the Archive which tab this is: "sign" for signing and encrypting, "reverse" for checking
   * and decrypting.
   */
  readonly target: 'sign' | 'reverse';
  /**
   * Gets at least one file in each call.
   */
  readonly onFiles: (files: readonly DocumentFileEntry[]) => void;
}

/** Shown in tabs without files, with links for adding some. Drops are handled by the `FileDropArea` around it. */
export function FileDropZone({ target, onFiles }: FileDropZoneProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // An empty result, as when nothing was chosen, leaves the tab as it is.
  const choose = async (): Promise<void> => {
    const files = await dispatch(chooseFiles(route));
    if (files.length > 0) onFiles(files);
  };
  return (
    <Box
      sx={{
        flex: 1,
        display: 'flex',
        flexDirection: 'column',
        alignItems: 'center',
        justifyContent: 'center',
        gap: 1,
        backgroundColor: 'background.paper',
      }}
    >
      <Box
        sx={{
          display: 'grid',
          placeItems: 'center',
          width: 80,
          height: 80,
          mb: 1,
          borderRadius: '50%',
          // `sx` finds names such as "background.paper" in the palette by itself, but values under
          // `look` have to be taken from the theme by a function.
          color: ({ look }) => look.icon.quiet,
          backgroundColor: ({ look }) => look.surface.shell,
        }}
      >
        <Files size={40} strokeWidth={1.25} aria-hidden />
      </Box>
      <Typography variant="h6" color="textSecondary">
        Переместите файлы сюда
      </Typography>
      <Typography variant="body2" color="textSecondary">
        или&nbsp;выберите
      </Typography>
      <Link component="button" variant="body2" onClick={() => void choose()}>
        Загрузить с компьютера
      </Link>
      <Link
        component="button"
        variant="body2"
        onClick={() =>
          dispatch(documentsActions.changeSettingsDocumentsPanel({ showPanel: true, type: target }))
        }
      >
        Добавить из Архива
      </Link>
    </Box>
  );
}
