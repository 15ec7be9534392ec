import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { AppIconButton } from './AppIconButton';

interface RefreshIconButtonProps {
  readonly isBusy: boolean;
  readonly clickAction: () => void;
}

/** Reads or checks anew what is shown. Its arrows end the turn that they have begun. */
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
