/*
 * Edits size and position of the stamp in millimetres. The typed texts live in local state, while
 * the area itself comes from useStamp and changes only when a text is a valid number within its
 * limit. A new size can shift the distances from the edges, so it also rewrites the distance
 * fields. The page picture next to the fields anchors the stamp to another edge.
 */
import { useState } from 'react';
import { checkSizeValidity } from '../../../shared/validity';
import {
  distancesOf,
  farthestDistances,
  LARGEST_AREA,
  placeArea,
  resizeArea,
  sizeOf,
} from '../../../store/documents/stamp/areaGeometry';
import type { PdfMarkedArea, PlacementOnPage } from '../../../types/pdfStamp';
import { SettingWrapper } from '../../common/fields/SettingWrapper';
import { HorizontalPlacementIcon, VerticalPlacementIcon } from './PlacementIcon';
import { MillimetreField } from './MillimetreField';
import { StampOnPage } from './StampOnPage';
import { StampPagesSelector } from './StampPagesSelector';
import { useStamp } from './useStamp';

type Length = 'width' | 'height' | 'horizontal' | 'vertical';

/**
 * Gives the area as field texts with two decimals, so 20 becomes "20.00".
 */
const textsOf = (area: PdfMarkedArea): Record<Length, string> => {
  const { width, height } = sizeOf(area);
  const { horizontal, vertical } = distancesOf(area);
  return {
    width: width.toFixed(2),
    height: height.toFixed(2),
    horizontal: horizontal.toFixed(2),
    vertical: vertical.toFixed(2),
  };
};

/** Form for size and position of the stamp. Typed values are applied if the stamp fits on the page with them. */
export function MarkedAreaSettingsContent() {
  const { stamp, area, change } = useStamp();
  // The texts are kept apart from the area, because an invalid text must stay visible while the
  // area keeps its last valid value. They are taken from the area once, when the form is mounted.
  const [texts, setTexts] = useState(() => textsOf(area));
  // The limits for the distances depend on the current area: a wider stamp leaves less room beside
  // it.
  const max = { ...LARGEST_AREA, ...farthestDistances(area) };
  const { horizontal = 'left', vertical = 'bottom' } = area.placementOnPage ?? {};

  // Gives the number in a field, or undefined if it is out of range or no number. An empty text
  // parses to NaN and is not valid either.
  const fitting = (name: Length, text = texts[name]): number | undefined => {
    const value = parseFloat(text);
    return checkSizeValidity(value, max[name]) === 'valid' ? value : undefined;
  };
  const field = (name: Length, label: string) => ({
    label,
    text: texts[name],
    max: max[name],
    // Stores the text first, so that invalid input is shown too, and stops there without touching
    // the area.
    onChange: (text: string): void => {
      setTexts({ ...texts, [name]: text });
      const value = fitting(name, text);
      if (value === undefined) return;
      if (name === 'horizontal' || name === 'vertical') {
        change({ area: placeArea(area, { [name]: value }) });
        return;
      }
      // With "fitMockup", the height follows the contents of the stamp. If the user types a height, "fitArea" replaces it.
      const isFreed = name === 'height' && stamp.mockupSettings?.position === 'fitMockup';
      // Each value is applied to the current area, so the other measure is kept as it is.
      const resized = resizeArea(area, { [name]: value });
      // Resizing may change the distance from the edge, so the fields are updated. Those with invalid input stay for the user to
      // correct.
      const { horizontal, vertical } = textsOf(resized);
      // Replaces the update made above, as both start from the same texts. The edited field keeps
      // what was typed, so "50" does not turn into "50.00" under the cursor.
      setTexts({
        ...texts,
        [name]: text,
        ...(fitting('horizontal') !== undefined && { horizontal }),
        ...(fitting('vertical') !== undefined && { vertical }),
      });
      // Area and mode go into one change, so the new height is never stored together with
      // "fitMockup".
      change({
        area: resized,
        ...(isFreed && { mockupSettings: { ...stamp.mockupSettings, position: 'fitArea' } }),
      });
    },
  });
  // Moves the stamp to another anchor with the typed distances. An invalid one is passed as
  // undefined, and the last valid distance of the area is used instead.
  const anchor = (placement: PlacementOnPage): void =>
    change({
      area: placeArea(area, { horizontal: fitting('horizontal'), vertical: fitting('vertical') }, placement),
    });

  return (
    <div style={{ display: 'grid', gridTemplateColumns: 'auto 188px', justifyContent: 'space-between' }}>
      <StampOnPage stamp={stamp} onAnchor={anchor} />
      <div style={{ display: 'flex', flexDirection: 'column', gap: 24 }}>
        <SettingWrapper title="Размер">
          <MillimetreField {...field('width', 'Ширина')} />
          <MillimetreField {...field('height', 'Высота')} />
        </SettingWrapper>
        <SettingWrapper title="Положение">
          <StampPagesSelector />
          <MillimetreField
            {...field('vertical', vertical === 'bottom' ? 'Отступ снизу' : 'Отступ сверху')}
            icon={<VerticalPlacementIcon isFromBottom={vertical === 'bottom'} />}
            disabled={vertical === 'center'}
          />
          <MillimetreField
            {...field('horizontal', horizontal === 'right' ? 'Отступ справа' : 'Отступ слева')}
            icon={<HorizontalPlacementIcon isFromRight={horizontal === 'right'} />}
            disabled={horizontal === 'center'}
          />
        </SettingWrapper>
      </div>
    </div>
  );
}
