import { type ReactElement, useEffect, useState } from 'react';
import { useAppSelector } from '../../store/state';
import { StatusIcon } from '../common/icons/Status';
import { useTabRoute } from '../shell/tabPlace';

/** Nobody wonders earlier whether anything goes on. */
const SOON_MS = 300;

interface IconProps {
  readonly children: ReactElement;
}

/**
 * The icon of a button that saves files. Another one turns in its place while that goes on. Many or large ones take a minute: whoever saw
 * nothing until then would save them again, or pull out the memory stick.
 */
export function SavingIcon({ children }: IconProps) {
  const route = useTabRoute();
  const isSaving = useAppSelector(({ documents }) => documents.savingRoutes.includes(route));
  return isSaving ? <SoonWorking>{children}</SoonWorking> : children;
}

function SoonWorking({ children }: IconProps) {
  const [isSoon, setIsSoon] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setIsSoon(false), SOON_MS);
    return () => clearTimeout(timer);
  }, []);
  return isSoon ? children : <StatusIcon status="working" />;
}
