import { styled } from '@mui/material/styles';
import { baseName } from '../../shared/files/baseName';
import { shortTime } from '../../shared/text/dates';
import { bytesToSize } from '../../shared/text/format';
import type { ResultRow } from '../../store/documents/run/failures';
import type { DocumentFileEntry } from '../../types/documents';
import { EllipsisFileName } from '../common/text/EllipsisFileName';
import { EllipsisText } from '../common/text/EllipsisText';
import { StatusIcon } from '../common/icons/Status';
import type { FieldColumn } from '../common/table/column';
import { RowName } from '../common/table/RowName';
import { FileIcon } from './FileIcon';

export const NAME_COLUMN: FieldColumn<DocumentFileEntry> = {
  id: 'name',
  title: 'Название',
  share: 1,
  minWidth: 220,
  besidePanel: { minWidth: 190 },
  cell: (file) => (
    <RowName icon={<FileIcon file={file} />}>
      <EllipsisFileName name={file.name} />
    </RowName>
  ),
};

const Note = styled(EllipsisText)(({ theme: { palette, typography } }) => ({
  ...typography.caption,
  color: palette.text.secondary,
  '&[data-cut-first]': { display: 'flex', '& > :first-child': { flexShrink: 10_000 } },
}));

/**
 * Second line in the name column. Shows the folder if the file is a copy or another file has the same name, and the reason if the
 * file has failed.
 */
export function FileNote({ file: { place, failure } }: { readonly file: ResultRow }) {
  if (!place) return failure && <Note>{failure}</Note>;
  // The last folder of the path tells apart files of the same name, so only the beginning is cut.
  const folder = baseName(place);
  return (
    <Note data-cut-first>
      <EllipsisText>{place.slice(0, place.length - folder.length)}</EllipsisText>
      <EllipsisText>{[folder, failure].filter(Boolean).join(' · ')}</EllipsisText>
    </Note>
  );
}

/** `NAME_COLUMN` with a `FileNote`, for lists that can contain files of the same name or failed ones. */
export const NAME_AND_NOTE_COLUMN: FieldColumn<ResultRow> = {
  ...NAME_COLUMN,
  cell: (file) => (
    <RowName icon={<FileIcon file={file} />}>
      <EllipsisFileName name={file.name} />
      <FileNote file={file} />
    </RowName>
  ),
};

export const SIZE_COLUMN: FieldColumn<DocumentFileEntry> = {
  id: 'size',
  title: 'Размер',
  share: 0,
  minWidth: 100,
  isNumber: true,
  isQuiet: true,
  // Files from a web service have no path until they are downloaded.
  cell: ({ path, size }) => (path ? bytesToSize(size) : <StatusIcon status="working" size={16} />),
};

/** `mtime` is the last change of the content. `ctime` also covers changes of name and permissions. */
export const changeTimeColumn = (time: 'mtime' | 'ctime'): FieldColumn<DocumentFileEntry> => ({
  id: time,
  title: 'Изменено',
  share: 0,
  minWidth: 170,
  isQuiet: true,
  cell: ({ [time]: moment }) => shortTime(moment),
});
