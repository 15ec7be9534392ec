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

/** What the user has begun comes first. */
const selectProgress = ({ messages: { longAction }, notifications }: RootState): string =>
  longAction
    ? `${longAction.name}: ${longAction.done} из ${longAction.total}`
    : notifications.currentNotification;

/** How far work on letters or a synchronisation has come, below the letters. The pointer drives it away until there is more to tell. */
export function SyncProgressBanner() {
  const text = useAppSelector(selectProgress);
  const [shown, setShown] = useState(text);
  const [hidden, setHidden] = useState('');
  // The last line stays while the banner slides away.
  if (text && text !== shown) setShown(text);
  return (
    <Collapse in={text !== '' && text !== hidden} timeout={SLIDE_MS} unmountOnExit>
      {/* Not "enter": it may appear under a pointer that rests where the last button was. */}
      <Line className="Notify-panel" role="status" onMouseMove={() => setHidden(text)}>
        <EllipsisText>{shown}</EllipsisText>
      </Line>
    </Collapse>
  );
}
