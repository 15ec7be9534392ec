import { useTheme } from '@mui/material/styles';
import {
  createLucideIcon,
  FileArchive,
  FileChartPie,
  FileImage,
  FileLock,
  FileMusic,
  FileQuestionMark,
  FileSpreadsheet,
  FileText,
  FileUser,
  FileVideoCamera,
  type LucideIcon,
  ScrollText,
} from 'lucide-react';
import { createElement } from 'react';
import { type Badge, IconBadge } from './IconBadge';

/** A file with a wax seal, the icon of signatures. */
const FileSeal = createLucideIcon('file-seal', [
  ['path', { d: 'M15 2H6a2 2 0 0 0-2 2v16a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V7Z', key: 'sheet' }],
  ['path', { d: 'M14 2v4a2 2 0 0 0 2 2h4', key: 'corner' }],
  ['circle', { cx: 12, cy: 13, r: 2.4, key: 'seal' }],
  ['path', { d: 'm10.7 15.2-.5 3.3 1.8-1 1.8 1-.5-3.3', key: 'ribbon' }],
]);

const KINDS: readonly (readonly [LucideIcon, string])[] = [
  [FileLock, 'enc'],
  [FileImage, 'jpg jpeg tif tiff png gif bmp dib ico svg pcx rle'],
  [FileMusic, 'aac ac3 aif aiff amr aud dsd flac iff m3u m3u8 m4a m4b m4r mp3 mpa ogg wav wma'],
  [
    FileVideoCamera,
    '3g2 3gp asf asx avi dat f4v flv m4v mkv mod mov mp4 mpg mts rm rmvb srt swf vob webm wmv bin',
  ],
  [FileChartPie, 'ppt pptx'],
  [FileSeal, 'sig p7s sgn sign'],
  [FileText, 'pdf txt rtf xml doc docx'],
  [FileSpreadsheet, 'xls xlsx'],
  [FileArchive, 'zip rar 7z ace cab cbr deb exe gz gzip jar pkg rpm sis sisx sitx tar tar-gz tgz zipx'],
  [FileUser, 'vcf'],
];
const ICONS = new Map(KINDS.flatMap(([icon, names]) => names.split(' ').map((name) => [name, icon])));

export interface FileTypeIconProps {
  /** With or without its dot, in any letter case. */
  readonly extension?: string;
  /** Signatures were found in the file. */
  readonly isSigned?: boolean;
  /** The file is a machine-readable power of attorney. */
  readonly isMCHD?: boolean;
  /** Verdict on the signatures in the file. */
  readonly badge?: Badge;
  readonly size?: number;
}

/** The icon for a type of file. */
export function FileTypeIcon({
  extension = '',
  isSigned = false,
  isMCHD = false,
  badge,
  size = 24,
}: FileTypeIconProps) {
  const { palette } = useTheme();
  const kind = extension.replace(/^\./, '').toLowerCase();
  const icon = isMCHD ? ScrollText : isSigned ? FileSeal : (ICONS.get(kind) ?? FileQuestionMark);
  const color = icon === FileSeal ? palette.primary.main : palette.text.secondary;
  const picture = createElement(icon, { size, color, 'aria-hidden': true });
  return badge ? <IconBadge badge={badge}>{picture}</IconBadge> : picture;
}
