import Box from '@mui/material/Box';
import { CircleQuestionMark } from 'lucide-react';
import { AppTooltip } from '../text/AppTooltip';

interface InfoHintProps {
  readonly text: string;
  /** Makes the tooltip wider and keeps the line breaks of the text. */
  readonly about?: boolean;
}

/** A question mark whose tooltip explains the text or field beside it. */
export const InfoHint = ({ text, about }: InfoHintProps) => (
  <AppTooltip
    title={text}
    placement="bottom-start"
    slotProps={{
      tooltip: { sx: { maxWidth: about ? 248 : 200, whiteSpace: about ? 'pre-line' : undefined } },
    }}
  >
    <Box
      component="span"
      role="img"
      tabIndex={0}
      sx={{ display: 'inline-flex', borderRadius: '50%', color: ({ look }) => look.icon.quiet }}
    >
      <CircleQuestionMark size={16} strokeWidth={2} />
    </Box>
  </AppTooltip>
);
