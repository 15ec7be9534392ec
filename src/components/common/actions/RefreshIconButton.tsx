import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { AppIconButton } from './AppIconButton';

interface RefreshIconButtonProps {
  readonly isBusy: boolean;
  readonly clickAction: () => void;
}

/** The refresh button of a list or panel. When `isBusy` ends, the icon first completes its current turn. */
export function RefreshIconButton({ isBusy, clickAction }: RefreshIconButtonProps) {
  const [isTurning, setIsTurning] = useState(false);
  if (isBusy && !isTurning) setIsTurning(true);
  return (
    <AppIconButton
      title="Обновить"
      icon={
        <RefreshCw
          className={isTurning ? 'turning' : undefined}
          onAnimationIteration={() => setIsTurning(isBusy)}
        />
      }
      clickAction={clickAction}
    />
  );
}
