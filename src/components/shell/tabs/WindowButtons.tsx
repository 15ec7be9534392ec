import ButtonBase from '@mui/material/ButtonBase';
import { styled } from '@mui/material/styles';
import { Copy, Minus, Square, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { requestMain } from '../../../store/requests/requestMain';

const Button = styled(ButtonBase)(({ theme: { look, palette } }) => ({
  width: 2 * look.size.rightRailCentre,
  height: look.size.tabStrip,
  color: look.icon.hover,
  '&:hover': { backgroundColor: look.line.strong },
  '&.Mui-focusVisible': { outlineOffset: look.focus.offsetInside },
  '&.closes:hover': { backgroundColor: palette.primary.main, color: palette.common.white },
}));

/** Debounce for resize events: by then the window manager has finished the change. */
const CHANGED_MS = 150;

/**
 * Returns whether the window is maximized, and a function that asks the main process again. Also asks after every resize, because
 * the window can be maximized without these buttons.
 */
function useIsMaximized(): readonly [isMaximized: boolean, ask: () => void] {
  const [isMaximized, setIsMaximized] = useState(false);
  const ask = (): void => {
    requestMain('isWindowMaximized').then(setIsMaximized, (error: unknown) => console.error(error));
  };
  useEffect(() => {
    let timer = setTimeout(ask);
    const askLater = (): void => {
      clearTimeout(timer);
      timer = setTimeout(ask, CHANGED_MS);
    };
    window.addEventListener('resize', askLater);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('resize', askLater);
    };
  }, []);
  return [isMaximized, ask];
}

/**
 * Closing hides the window, or minimizes it if there is no tray icon, and the program goes on. It also cancels commands of web
 * services that still need the user.
 */
export const WindowButtons = () => {
  const [isMaximized, ask] = useIsMaximized();
  return (
    <div id="button" style={{ display: 'flex', flex: 'none' }}>
      <Button aria-label="Свернуть окно" onClick={() => void requestMain('minimizeWindow')}>
        <Minus size={16} strokeWidth={1.5} />
      </Button>
      <Button
        aria-label={isMaximized ? 'Восстановить размер окна' : 'Развернуть окно'}
        onClick={() => void requestMain('toggleMaximizeWindow').then(ask)}
      >
        {isMaximized ? (
          <Copy size={15} strokeWidth={1.75} style={{ transform: 'scaleX(-1)' }} />
        ) : (
          <Square size={13} strokeWidth={2} />
        )}
      </Button>
      <Button aria-label="Закрыть окно" className="closes" onClick={() => void requestMain('closeWindow')}>
        <X size={18} strokeWidth={1.5} />
      </Button>
    </div>
  );
};
