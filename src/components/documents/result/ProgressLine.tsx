import LinearProgress from '@mui/material/LinearProgress';
import type { ProcessingLine } from '../../../store/documents/documentsState';

interface ProgressLineProps {
  readonly line: ProcessingLine;
  readonly hasFailures: boolean;
}

/** How far the run has come. A run of one step only tells that it goes on. */
export const ProgressLine = ({ line, hasFailures }: ProgressLineProps) => {
  const { percentsOfDone, filesArrayLength } = line;
  const isDone = percentsOfDone >= 100;
  return (
    <LinearProgress
      aria-label="Выполнение операции"
      variant={!isDone && filesArrayLength === 1 ? 'indeterminate' : 'determinate'}
      value={Math.min(percentsOfDone, 100)}
      color={isDone && hasFailures ? 'error' : 'primary'}
      // In step with the bar above it.
      sx={{ flexShrink: 0, '& .MuiLinearProgress-determinate > *': { transition: 'none' } }}
    />
  );
};
