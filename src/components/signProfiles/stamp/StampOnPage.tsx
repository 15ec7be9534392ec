/*
 * Draws a small page with the stamp at its place and nine buttons to choose another. Store
 * geometry is converted to pixels by `onScreen`, and the area, the image and the distance lines
 * build on it. A click only reports the chosen placement through `onAnchor`; the picture moves
 * when the parent passes in a changed stamp.
 */
import { styled } from '@mui/material/styles';
import { PAGE } from '../../../shared/files/placeStamp';
import { dimensionsOf, distancesOf } from '../../../store/documents/stamp/areaGeometry';
import { placeOnPage, printedStamp } from '../../../store/documents/stamp/printedStamp';
import type { AreaDimensions, PlacementOnPage, StampAreaSettings } from '../../../types/pdfStamp';

const WIDTH = 280;
/**
 * One factor serves both directions, so the page keeps its proportions. With a page width of 560,
 * for instance, it would be 0.5, and a stamp 100 wide would take 50 pixels.
 */
const SCALE = WIDTH / PAGE.width;
const HEIGHT = Math.round(PAGE.height * SCALE);

/**
 * The keys are the stored placement values and the texts are joined into button labels such as
 * "Слева сверху". Key order matters as well: buttons are created row by row and fill the grid in
 * that order, so reordering keys would put buttons in the wrong cells.
 */
const ROWS = { top: 'сверху', center: 'посередине', bottom: 'снизу' } as const;
const COLUMNS = { left: 'Слева', center: 'По центру', right: 'Справа' } as const;

/** Grey bars that imitate text: one array for each paragraph, with the lengths of its lines as fractions of the page width. */
const TEXT = [
  [0.72, 0.5],
  [0.84, 0.79, 0.82, 0.58],
  [0.82, 0.79, 0.81, 0.44],
  [0.82, 0.84, 0.76, 0.54],
];

/**
 * The buttons lie at the bottom and everything with the class `drawn` is painted over them.
 * `pointerEvents: 'none'` lets clicks through to the buttons, even under the stamp. The dashed
 * dividers rely on three buttons in a row: the third of each row has no right border, and only the
 * first six have a bottom one.
 */
const Page = styled('div')(({ theme: { look, palette, typography } }) => ({
  position: 'relative',
  width: WIDTH,
  height: HEIGHT,
  outline: `1px solid ${look.line.strong}`,
  '& > .places': {
    position: 'absolute',
    inset: 0,
    display: 'grid',
    gridTemplate: 'repeat(3, 1fr) / repeat(3, 1fr)',
  },
  '& button': {
    border: `0 dashed ${look.line.soft}`,
    background: 'none',
    cursor: 'pointer',
    '&:not(:nth-of-type(3n))': { borderRightWidth: 1 },
    '&:nth-of-type(-n + 6)': { borderBottomWidth: 1 },
    '&:hover': { backgroundColor: look.row.hover },
    '&[aria-pressed=true]': { backgroundColor: look.row.selected },
    '&:focus-visible': { outlineOffset: look.focus.offsetInside },
  },
  '& > .drawn': { position: 'absolute', pointerEvents: 'none' },
  '& > .text': {
    inset: '30px 0 0 28px',
    '& > i': { display: 'block', height: 3, backgroundColor: look.line.strong },
  },
  '& > .edges': { inset: -1, border: `0 solid ${look.icon.hover}` },
  '& > .area': {
    backgroundColor: palette.background.paper,
    outline: `1px dashed ${look.line.control}`,
    outlineOffset: -1,
  },
  '& > .distance': {
    ...typography.caption,
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'center',
    border: `0 solid ${look.line.control}`,
    color: palette.text.secondary,
  },
}));

/**
 * The paddings are measured from the left and bottom edges, as in PDF coordinates, so the result
 * uses CSS `bottom` and needs no flip of the vertical axis.
 */
const onScreen = ({ horizontalPadding, verticalPadding, width, height }: AreaDimensions) => ({
  left: horizontalPadding * SCALE,
  bottom: verticalPadding * SCALE,
  width: width * SCALE,
  height: height * SCALE,
});

interface StampOnPageProps {
  readonly stamp: StampAreaSettings;
  /** Called when the user clicks one of the nine fields of the page. */
  readonly onAnchor: (placement: PlacementOnPage) => void;
}

/** Preview of a page with the stamp, and its distances from the edges. */
export function StampOnPage({ stamp, onAnchor }: StampOnPageProps) {
  const { pdfMarkedArea: area = {} } = stamp;
  // A stamp without a placement is treated as anchored at the bottom left. The anchor decides
  // which button is pressed and from which edges distances are drawn; a centred axis gets no
  // distance line.
  const { horizontal = 'left', vertical = 'bottom' } = area.placementOnPage ?? {};
  // The box comes from the stamp as printed, while the distance labels below come from the area as
  // stored. The lines fill the gap between box and edge: with `left` 28 and `width` 84, a stamp
  // anchored right has its line from 112 to 280, which is 168 pixels.
  const { left, bottom, width, height } = onScreen(dimensionsOf(printedStamp(stamp).pdfMarkedArea ?? {}));
  const distances = distancesOf(area);
  return (
    <Page>
      <div className="places" role="group" aria-label="Место штампа на странице">
        {Object.entries(ROWS).flatMap(([row, rowName]) =>
          Object.entries(COLUMNS).map(([column, columnName]) => (
            <button
              key={`${row} ${column}`}
              type="button"
              aria-label={`${columnName} ${rowName}`}
              aria-pressed={row === vertical && column === horizontal}
              onClick={() => onAnchor({ horizontal: column, vertical: row } as PlacementOnPage)}
            />
          )),
        )}
      </div>
      <div className="drawn text">
        {TEXT.flatMap((lines, paragraph) =>
          lines.map((part, line) => (
            <i
              key={`${paragraph} ${line}`}
              style={{ width: part * WIDTH, marginBottom: line === lines.length - 1 ? 19 : 8 }}
            />
          )),
        )}
      </div>
      <div
        className="drawn edges"
        style={{
          [horizontal === 'right' ? 'borderRightWidth' : 'borderLeftWidth']: 3,
          [vertical === 'bottom' ? 'borderBottomWidth' : 'borderTopWidth']: 3,
        }}
      />
      {horizontal !== 'center' && (
        <div
          className="drawn distance"
          style={{
            ...(horizontal === 'left' ? { left: 0, width: left } : { left: left + width, right: 0 }),
            bottom: bottom + height / 2,
            borderBottomWidth: 1,
          }}
        >
          {distances.horizontal}
        </div>
      )}
      {vertical !== 'center' && (
        <div
          className="drawn distance"
          style={{
            ...(vertical === 'bottom' ? { bottom: 0, height: bottom } : { bottom: bottom + height, top: 0 }),
            left: left + width / 2,
            borderLeftWidth: 1,
            paddingLeft: 3,
          }}
        >
          {distances.vertical}
        </div>
      )}
      <div className="drawn area" style={{ left, bottom, width, height }} />
      {area.stampImage && (
        <img
          className="drawn"
          src={area.stampImage}
          alt="Штамп подписи"
          style={onScreen(placeOnPage(stamp))}
        />
      )}
    </Page>
  );
}
