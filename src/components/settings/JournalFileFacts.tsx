/*
 * Asks the main process for the facts about the journal file when it mounts and shows them as
 * labelled rows. The rows are drawn without waiting for the answer, so the labels are there from
 * the start.
 */
import Link from '@mui/material/Link';
import { useEffect, useState } from 'react';
import { longTime } from '../../shared/text/dates';
import { requestMain } from '../../store/requests/requestMain';
import { viewFileInFolder } from '../../store/requests/viewFileInFolder';
import { useAppDispatch } from '../../store/state';
import type { FileInfo } from '../../types/fileInfo';
import { Facts } from '../common/panels/Facts';
import { FileName } from '../common/text/FileName';

/** "1.50 КБ (1 536 байт)". */
const asSize = (bytes: number): string =>
  `${bytes === 0 ? 0 : (bytes / 1024).toFixed(2)} КБ (${bytes.toLocaleString('ru')} байт)`;

/** Describes the current journal file. The values are empty until the main process has answered. */
export function JournalFileFacts({ labelWidth }: { readonly labelWidth: number }) {
  const dispatch = useAppDispatch();
  const [file, setFile] = useState<FileInfo>();
  // If the request fails, the error goes to the console and the values stay empty. A file that
  // grows later is not measured again until the component mounts anew.
  useEffect(() => {
    requestMain('getJournalFileInfo').then(({ data }) => setFile(data), console.error);
  }, []);
  // `type="button"` matters because the journal settings page places this component inside its
  // form, where a button without a type would submit the form.
  const folder = file && (
    <Link
      component="button"
      type="button"
      variant="body2"
      sx={{ textAlign: 'left', verticalAlign: 'top', overflowWrap: 'anywhere' }}
      onClick={() => dispatch(viewFileInFolder(file.path))}
    >
      <FileName name={file.dirname} />
    </Link>
  );
  return (
    <Facts
      labelWidth={labelWidth}
      rows={[
        ['Полное имя', file && <FileName name={file.name} />],
        ['Расположен', folder],
        ['Размер', file && asSize(file.size)],
        ['Создан', longTime(file?.birthtime)],
        ['Изменен', longTime(file?.mtime)],
      ]}
    />
  );
}
