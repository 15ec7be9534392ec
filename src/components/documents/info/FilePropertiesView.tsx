/*
 * Lists the type, size, folder and times of a file as rows of facts. The folder is a link that
 * dispatches `viewFileInFolder` with the full path. Rows for times and for the letter are added
 * only when the file has such data.
 */
import Link from '@mui/material/Link';
import { shortTime } from '../../../shared/text/dates';
import { bytesToSize } from '../../../shared/text/format';
import { viewFileInFolder } from '../../../store/requests/viewFileInFolder';
import { useAppDispatch } from '../../../store/state';
import type { DocumentFileEntry } from '../../../types/documents';
import { Facts } from '../../common/panels/Facts';
import { FileName } from '../../common/text/FileName';

/** Properties of a file and, for an attachment, sender and subject of its letter. */
export function FilePropertiesView({ document }: { readonly document: DocumentFileEntry }) {
  const dispatch = useAppDispatch();
  // The default for `extname` keeps `replace` below from failing on a file without an extension.
  // There only the first dot is removed, so ".pdf" is shown as "pdf".
  const { path, dirname, extname = '', size, sourceMessageInfo: letter } = document;
  // Attachments have only one of these times, the date of their letter.
  const times = [
    ['Создан', document.birthtime],
    ['Изменен', document.mtime],
    ['Последний доступ', document.atime],
  ] as const;
  // `flatMap` returns an empty list for a missing time, which removes the whole row and not just
  // its value.
  return (
    <Facts
      labelWidth={140}
      rows={[
        ['Тип', extname.replace('.', '')],
        ['Размер', bytesToSize(size)],
        [
          'Расположен',
          dirname && (
            <Link
              component="button"
              variant="body2"
              sx={{ textAlign: 'left' }}
              onClick={() => dispatch(viewFileInFolder(path))}
            >
              <FileName name={dirname} />
            </Link>
          ),
        ],
        ...times.flatMap(([label, moment]) => (moment ? [[label, shortTime(moment)] as const] : [])),
        ...(letter
          ? ([
              ['От кого', letter.from],
              ['Тема', letter.subject],
            ] as const)
          : []),
      ]}
    />
  );
}
