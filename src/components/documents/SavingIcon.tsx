import { type ReactElement, useEffect, useState } from 'react';
import { useAppSelector } from '../../store/state';
import { StatusIcon } from '../common/icons/Status';
import { useTabRoute } from '../shell/tabPlace';

/** Quick saves show no spinner. */
const SPINNER_DELAY_MS = 300;

interface IconProps {
  readonly children: ReactElement;
}

/**
 * Icon of a button that saves files. A spinner replaces it while files are being saved, which may take a minute: without it, the
 * user might save them again or unplug the drive.
 */
export function SavingIcon({ children }: IconProps) {
  const route = useTabRoute();
  const isSaving = useAppSelector(({ documents }) => documents.savingRoutes.includes(route));
  return isSaving ? <DelayedSpinner>{children}</DelayedSpinner> : children;
}

function DelayedSpinner({ children }: IconProps) {
  const [isTooEarly, setIsTooEarly] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setIsTooEarly(false), SPINNER_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  return isTooEarly ? children : <StatusIcon status="working" />;
}
