/*
 * Offers the two layout choices and draws the stamp beneath them at one common scale. A choice
 * goes through `change` to the store, and the preview reads the stamp from there again, so the two
 * parts share no local state. Without a certificate the choices are disabled and a message takes
 * the place of the preview.
 */
import { styled } from '@mui/material/styles';
import { IdCard } from 'lucide-react';
import { placeOnPage } from '../../../store/documents/stamp/printedStamp';
import { ChoiceField } from '../../common/fields/ChoiceField';
import { useStamp } from './useStamp';

/**
 * CSS counts 96 pixels to an inch and a point is 1/72 inch, so one point takes about 1.33 pixels.
 */
const PIXELS_A_POINT = 96 / 72;
const ROOM = { width: 460, height: 280 };

/**
 * The area's dashed border lies inside its scaled size because of `border-box`. Absolute children
 * are placed from inside that border, hence the -1 that moves the image onto it.
 */
const Ground = styled('div')(({ theme: { look, palette } }) => ({
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  minHeight: 168,
  padding: 16,
  borderRadius: look.radius.small,
  backgroundColor: look.surface.shell,
  '& > .area': { position: 'relative', boxSizing: 'border-box', border: `1px dashed ${look.line.field}` },
  // Covers the dashed border, which is visible only where the stamp leaves room.
  '& img': { position: 'absolute', left: -1, top: -1 },
  '& > .none': {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    gap: 8,
    color: palette.text.secondary,
  },
}));

/** Form for the layout of the stamp, with a preview. */
export function StampLayoutSettings() {
  const { stamp, isDisabled, change } = useStamp();
  // Both objects have a `position` of their own: one is the kind of stamp, the other how it fits
  // the area. Each handler spreads its own object to keep the other settings in it.
  const { mockupSettings, requisitesSettings } = stamp;
  return (
    <>
      <div style={{ display: 'flex', gap: 16 }}>
        <ChoiceField
          label="Вид"
          value={requisitesSettings?.position ?? 'default'}
          choices={{ default: 'Штамп' }}
          disabled={isDisabled}
          onChange={(position) => change({ requisitesSettings: { ...requisitesSettings, position } })}
        />
        <ChoiceField
          label="Положение"
          value={mockupSettings?.position ?? 'fitArea'}
          choices={{ fitArea: 'Вписать', fitMockup: 'Подогнать область под макет' }}
          disabled={isDisabled}
          onChange={(position) => change({ mockupSettings: { ...mockupSettings, position } })}
        />
      </div>
      <Ground>
        <PrintedStamp />
      </Ground>
    </>
  );
}

/** Preview of the stamp in its printed size, or smaller if there is not enough room. */
function PrintedStamp() {
  const { stamp, area, certificate } = useStamp();
  if (!certificate) {
    return (
      <div className="none">
        <IdCard size={40} strokeWidth={1.25} />
        Личный сертификат не выбран
      </div>
    );
  }
  const placed = placeOnPage(stamp);
  const isFitted = stamp.mockupSettings?.position === 'fitMockup';
  const { width = 1, height = 1 } = (isFitted ? area.stampSize : area.dimensionsDocument) ?? {};
  // The smallest factor wins, so the area never exceeds the room or its printed size. An area of
  // 200 by 100 is limited by 1.33 and drawn about 267 by 133; one of 500 by 100 is limited by 460
  // / 500 = 0.92 and drawn 460 by 92. The fallback size of 1 keeps the division defined when
  // dimensions are missing.
  const scale = Math.min(PIXELS_A_POINT, ROOM.width / width, ROOM.height / height);
  return (
    <div className="area" style={{ width: width * scale, height: height * scale }}>
      {area.stampImage && (
        <img
          src={area.stampImage}
          alt="Штамп подписи"
          style={{ width: placed.width * scale, height: placed.height * scale }}
        />
      )}
    </div>
  );
}
