/*
 * Lays out a signature stamp as a PDF page: a head with the title and an optional logo, the lines
 * of text below, and optional columns at the sides. `drawStamp` collects the properties,
 * `composer.tsx` renders the document in a worker, and the page then becomes a picture. Only the
 * first page is drawn, so everything has to stay on it.
 */
import { Document, Image, Page, StyleSheet, Text, View } from '@react-pdf/renderer';
import { STAMP_PADDING, STAMP_TEXT } from '../../store/documents/stamp/stampText';
import type { Size, StampRequisitesSettings } from '../../types/pdfStamp';
import { pixelsToPoints } from './pixelsToPoints';

/**
 * Must be plain data, because the worker receives it as a message and copies it through JSON.
 * Undefined properties are dropped on the way, and `placement` then gets its default.
 */
export interface StampDocumentProps {
  /**
   * In PDF points, as is usual for page sizes in this library.
   */
  readonly size: Size;
  /**
   * Each pair is printed as one text, with a space between title and value.
   */
  readonly lines: readonly (readonly [title: string, value: string])[];
  readonly placement: StampRequisitesSettings['position'];
  readonly hasBackground?: boolean;
  /**
   * `drawStamp` passes the same value to `layOutStamp`, so that the layout knows of the border.
   */
  readonly hasBorder?: boolean;
  /** A picture as a data URL. */
  readonly logo?: string;
}

/** Non-breaking spaces allow a line break only after the second word. */
const TITLE = 'Документ\u00a0подписан электронной\u00a0подписью';

/**
 * The head and the lines do not shrink, so in a stamp that is too small they are cut off at the
 * edge instead of squeezed together. `STAMP_TEXT` is also what `drawStamp` measures text with, so
 * the two stay in step. The logo takes 64 by 48 pixels, which is 48 by 36 points; `readLogo`
 * scales pictures to four times that, 192 by 144.
 */
const styles = StyleSheet.create({
  all: { flexDirection: 'row', overflow: 'hidden' },
  side: { width: '25%', padding: pixelsToPoints(4), fontFamily: 'Inter', fontSize: 11 },
  stamp: { flex: 1, justifyContent: 'center', ...STAMP_PADDING },
  border: { borderWidth: pixelsToPoints(2), borderStyle: 'solid', borderColor: '#000' },
  head: { flexDirection: 'row', alignItems: 'center', flexShrink: 0, height: pixelsToPoints(48) },
  logo: { width: pixelsToPoints(64), height: pixelsToPoints(48), objectFit: 'contain' },
  title: {
    flex: 1,
    padding: pixelsToPoints(4),
    fontFamily: 'InterBold',
    fontSize: 11,
    fontWeight: 700,
    textAlign: 'center',
    textTransform: 'uppercase',
  },
  line: {
    flexShrink: 0,
    fontFamily: 'Inter',
    fontFeatureSettings: { calt: 0 },
    ...STAMP_TEXT,
    color: '#000',
  },
});

/** PDF document with a single page, which has the size of the stamp. */
export const StampDocument = ({
  size,
  lines,
  placement = 'default',
  hasBackground,
  hasBorder,
  logo,
}: StampDocumentProps) => (
  <Document>
    <Page size={[size.width, size.height]}>
      {/* Slightly lower than the page. Lengths are rounded, and content higher than the page would start a second one. */}
      <View wrap={false} style={[styles.all, { height: size.height - 0.01 }]}>
        {(placement === 'left' || placement === 'leftAndRight') && (
          <Text style={styles.side}>Реквизиты слева</Text>
        )}
        <View
          style={[
            styles.stamp,
            hasBorder ? styles.border : {},
            { backgroundColor: hasBackground ? '#fff' : 'transparent' },
          ]}
        >
          <View style={styles.head}>
            {logo && <Image src={logo} style={styles.logo} />}
            <Text style={styles.title}>{TITLE}</Text>
          </View>
          {lines.map((line, index) => (
            <Text key={index} style={styles.line}>
              {line.join(' ')}
            </Text>
          ))}
        </View>
        {(placement === 'right' || placement === 'leftAndRight') && (
          <Text style={styles.side}>Реквизиты справа</Text>
        )}
      </View>
    </Page>
  </Document>
);
