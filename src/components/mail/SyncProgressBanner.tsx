import Collapse from '@mui/material/Collapse';
import { styled } from '@mui/material/styles';
import { useState } from 'react';
import { type RootState, useAppSelector } from '../../store/state';
import { EllipsisText } from '../common/text/EllipsisText';

const Line = styled('div')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  padding: '6px 24px',
  borderTop: `1px solid ${look.line.strong}`,
  backgroundColor: look.surface.paper,
  color: palette.text.secondary,
}));

const SLIDE_MS = 100;

/** An action of the user takes precedence over a sync. */
const selectProgress = ({ messages: { longAction }, notifications }: RootState): string =>
  longAction
    ? `${longAction.name}: ${longAction.done} из ${longAction.total}`
    : notifications.currentNotification;

/**
 * Shows the progress of a long action or of a sync below the list. Moving the pointer over it hides it until the text changes.
 */
export function SyncProgressBanner() {
  const text = useAppSelector(selectProgress);
  const [shown, setShown] = useState(text);
  const [hidden, setHidden] = useState('');
  // Keep the last text while the banner slides away.
  if (text && text !== shown) setShown(text);
  return (
    <Collapse in={text !== '' && text !== hidden} timeout={SLIDE_MS} unmountOnExit>
      {/* `onMouseEnter` would hide the banner at once if it appears under a pointer that does not move. */}
      <Line className="Notify-panel" role="status" onMouseMove={() => setHidden(text)}>
        <EllipsisText>{shown}</EllipsisText>
      </Line>
    </Collapse>
  );
}
