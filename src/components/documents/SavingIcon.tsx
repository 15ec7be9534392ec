import type { ReactElement } from 'react';
import { useAppSelector } from '../../store/state';
import { StatusIcon } from '../common/Status';
import { useTabRoute } from '../shell/tabPlace';

/** The icon of a button that saves files. Another one turns in its place while that goes on. */
export function SavingIcon({ children }: { readonly children: ReactElement }) {
  const route = useTabRoute();
  const isSaving = useAppSelector(({ documents }) => documents.savingRoutes.includes(route));
  return isSaving ? <StatusIcon status="working" /> : children;
}
