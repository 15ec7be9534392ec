/*
 * Picks the one view that fits the signatures of a file: a failed check, the hint that nothing is
 * signed, an opened detail, or the report itself. The order of the tests is their priority, so the
 * first two also replace a detail that is still open.
 */
import Typography from '@mui/material/Typography';
import { FileX2 } from 'lucide-react';
import type { ReportDetail } from '../../../store/documents/tab/reportDetail';
import type { DocumentFileEntry } from '../../../types/documents';
import { EmptyList } from '../../common/panels/EmptyList';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { DetachedSignatureFilesView } from './DetachedSignatureFilesView';
import { ReportDetailView } from './ReportDetailView';
import { SignatureOverview } from './SignatureOverview';

interface SignatureReportViewProps {
  readonly file: DocumentFileEntry;
  readonly detail: ReportDetail | undefined;
}

/** Report on the signatures of a file, or the detail that the user has opened in it. */
export function SignatureReportView({ file, detail }: SignatureReportViewProps) {
  // Only the first entry decides. While `signProps` is undefined, no test on `first` holds, and
  // without a detail `SignatureOverview` shows its skeletons.
  const [first] = file.signProps ?? [];
  if (first?.verifyError) {
    return (
      <EmptyList icon={FileX2} text="Не удалось проверить подпись">
        <Typography variant="body2" color="textSecondary">
          {first.reason}
        </Typography>
      </EmptyList>
    );
  }
  if (first?.isNotSigned) return <EmptyTabPlaceholder tab="signInfo" />;
  if (detail) return <ReportDetailView detail={detail} />;
  return first?.isDetached ? (
    <DetachedSignatureFilesView document={file} />
  ) : (
    <SignatureOverview document={file} />
  );
}
