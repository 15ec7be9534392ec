import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { refreshCertificates } from '../../store/certificates/loadCertificates';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { AppIconButton } from '../common/AppIconButton';

/** Reads and checks all certificates anew. Its arrows end the turn that they have begun. */
export function RefreshButton() {
  const dispatch = useAppDispatch();
  const isLoading = useAppSelector(({ certificate }) => certificate.isCertLoading);
  const [isTurning, setIsTurning] = useState(false);
  if (isLoading && !isTurning) setIsTurning(true);
  return (
    <AppIconButton
      title="Обновить"
      icon={
        <RefreshCw
          className={isTurning ? 'turning' : undefined}
          onAnimationIteration={() => setIsTurning(isLoading)}
        />
      }
      clickAction={() => dispatch(refreshCertificates())}
    />
  );
}
