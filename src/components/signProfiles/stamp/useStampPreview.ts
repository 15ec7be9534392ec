import { useEffect, useMemo, useRef } from 'react';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { useAppDispatch } from '../../../store/state';
import { notifyFailure } from '../../../store/user/notifyFailure';
import { drawStamp } from '../../printing/drawStamp';
import { useStamp } from './useStamp';

/** Waits until the user stops typing, because drawing a stamp is slow. */
const PAUSE_MS = 500;

/**
 * Draws the preview of the stamp again when its settings change. Runs do not use the preview, but draw the stamp again for the
 * signed files.
 */
export function useStampPreview(): void {
  const dispatch = useAppDispatch();
  const { fullRoute, stamp, area, certificate } = useStamp();
  const { mockupSettings, requisitesSettings } = stamp;
  const { width, height } = area.dimensionsDocument ?? {};
  const settings = useMemo(
    () => ({
      pdfMarkedArea: { dimensionsDocument: { width, height } },
      mockupSettings,
      requisitesSettings,
    }),
    [width, height, mockupSettings, requisitesSettings],
  );
  const isFirst = useRef(true);

  useEffect(() => {
    if (!certificate) return;
    const about = { fullRoute, areaType: 'certification' } as const;
    let isWanted = true;
    const draw = async (): Promise<void> => {
      try {
        const { picture } = await drawStamp(settings, certificate);
        if (isWanted) dispatch(documentsActions.changePdfToImg({ ...about, ...picture }));
      } catch (error) {
        if (!isWanted) return;
        dispatch(documentsActions.changePdfToImg({ ...about, pdfToImg: '', stampImage: '' }));
        dispatch(notifyFailure(fullRoute, error));
      }
    };
    const timer = setTimeout(() => void draw(), isFirst.current ? 0 : PAUSE_MS);
    isFirst.current = false;
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [dispatch, fullRoute, settings, certificate]);
}
