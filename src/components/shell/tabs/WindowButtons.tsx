import ButtonBase from '@mui/material/ButtonBase';
import { styled } from '@mui/material/styles';
import { Minus, Square, X } from 'lucide-react';
import { requestMain } from '../../../store/requests/requestMain';

const Button = styled(ButtonBase)(({ theme: { look, palette } }) => ({
  width: 2 * look.size.rightRailCentre,
  height: look.size.tabStrip,
  color: look.icon.hover,
  '&:hover': { backgroundColor: look.line.strong },
  '&.Mui-focusVisible': { outlineOffset: look.focus.offsetInside },
  '&.closes:hover': { backgroundColor: palette.primary.main, color: palette.common.white },
}));

/** Closing only hides the window: the program goes on in the tray. */
export const WindowButtons = () => (
  <div id="button" style={{ display: 'flex', flex: 'none' }}>
    <Button aria-label="Свернуть окно" onClick={() => void requestMain('minimizeWindow')}>
      <Minus size={16} strokeWidth={1.5} />
    </Button>
    <Button aria-label="Развернуть окно" onClick={() => void requestMain('toggleMaximizeWindow')}>
      <Square size={13} strokeWidth={2} />
    </Button>
    <Button aria-label="Закрыть окно" className="closes" onClick={() => void requestMain('closeWindow')}>
      <X size={18} strokeWidth={1.5} />
    </Button>
  </div>
);
