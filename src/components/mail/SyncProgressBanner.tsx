import Collapse from '@mui/material/Collapse';
import { styled } from '@mui/material/styles';
import { useState } from 'react';
import { useAppSelector } from '../../store/state';
import { CutText } from '../common/CutText';

const Line = styled('div')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  padding: '6px 24px',
  borderTop: `1px solid ${look.line.strong}`,
  backgroundColor: look.surface.paper,
  color: palette.text.secondary,
}));

const SLIDE_MS = 100;

/** How far the synchronisation has come, below the letters. The pointer drives it away until there is more to tell. */
export function SyncProgressBanner() {
  const text = useAppSelector(({ notifications }) => notifications.currentNotification);
  const [shown, setShown] = useState(text);
  const [hidden, setHidden] = useState('');
  // The last line stays while the banner slides away.
  if (text && text !== shown) setShown(text);
  return (
    <Collapse in={text !== '' && text !== hidden} timeout={SLIDE_MS} unmountOnExit>
      <Line className="Notify-panel" role="status" onMouseEnter={() => setHidden(text)}>
        <CutText>{shown}</CutText>
      </Line>
    </Collapse>
  );
}
