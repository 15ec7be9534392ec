import LinearProgress from '@mui/material/LinearProgress';
import type { ProcessingLine } from '../../../store/documents/documentsState';

interface ProgressLineProps {
  readonly line: ProcessingLine;
  readonly hasFailures: boolean;
}

/** Progress bar of a run. It shows no percentage if the run has only one step. */
export const ProgressLine = ({ line, hasFailures }: ProgressLineProps) => {
  const { percentsOfDone, filesArrayLength } = line;
  const isDone = percentsOfDone >= 100;
  return (
    <LinearProgress
      aria-label="Выполнение операции"
      variant={!isDone && filesArrayLength === 1 ? 'indeterminate' : 'determinate'}
      value={Math.min(percentsOfDone, 100)}
      color={isDone && hasFailures ? 'error' : 'primary'}
      // Not animated, so that it stays in step with the progress in the top bar.
      sx={{ flexShrink: 0, '& .MuiLinearProgress-determinate > *': { transition: 'none' } }}
    />
  );
};
