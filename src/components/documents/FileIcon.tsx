import { isXmlExtension } from '../../shared/files/extensions';
import { isSigned, signatureVerdict, type Verdict } from '../../store/documents/signatureVerdict';
import type { DocumentFileEntry } from '../../types/documents';
import { FileTypeIcon } from '../common/icons/FileTypeIcon';
import type { Badge } from '../common/icons/IconBadge';

const LOOKS: Readonly<Record<Verdict, { readonly badge?: Badge; readonly text: string }>> = {
  valid: { badge: 'good', text: 'Подпись действительна' },
  broken: { badge: 'bad', text: 'Подпись недействительна' },
  awaited: { text: 'Проверка подписи' },
  unverified: { badge: 'missing', text: 'Нет исходного документа' },
  unknown: { badge: 'missing', text: 'Не удалось проверить подпись' },
  failed: { badge: 'bad', text: 'Не удалось проверить подпись' },
};

interface FileIconProps {
  readonly file: DocumentFileEntry;
  readonly size?: number;
  /** Badge for files whose check has failed. */
  readonly failedBadge?: Badge;
}

/** Icon for the type of a file, with a badge for the verdict on its signatures. */
export function FileIcon({ file, size, failedBadge = 'bad' }: FileIconProps) {
  const verdict = signatureVerdict(file.signProps);
  const look = verdict && LOOKS[verdict];
  return (
    <span
      style={{ display: 'inline-flex' }}
      role={look && 'img'}
      aria-label={look?.text}
      data-tip={look?.text}
    >
      <FileTypeIcon
        extension={file.extname}
        isSigned={isSigned(file)}
        // In the results of a run, `isMCHD` also marks the signatures of a power of attorney. Only its XML file gets the icon.
        isMCHD={Boolean(file.xmlProps) || (file.isMCHD && isXmlExtension(file.extname))}
        badge={verdict === 'failed' ? failedBadge : look?.badge}
        size={size}
      />
    </span>
  );
}
