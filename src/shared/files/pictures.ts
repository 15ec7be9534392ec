/**
 * Pictures with more pixels are not shown, because a browser needs four bytes of memory for each. Scanned technical drawings,
 * which must be shown, have up to 140 million.
 */
const MOST_PIXELS = 200_000_000;

const ascii = (bytes: Uint8Array, start: number, end: number): string =>
  String.fromCharCode(...bytes.subarray(start, end));

/** Start of the JPEG frame header, which follows any number of other segments; 0 if there is none. */
function jpegFrame(view: DataView): number {
  for (let at = 2; at + 9 <= view.byteLength; at += 2 + view.getUint16(at + 2)) {
    const marker = view.getUint16(at);
    if (marker >= 0xffc0 && marker <= 0xffcf && ![0xffc4, 0xffc8, 0xffcc].includes(marker)) return at;
  }
  return 0;
}

/** Reads width and height from the header of a picture. Returns undefined for unknown formats. */
function sizeOf(bytes: Uint8Array): readonly [width: number, height: number] | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  if (ascii(bytes, 1, 4) === 'PNG') return [view.getUint32(16), view.getUint32(20)];
  if (ascii(bytes, 0, 3) === 'GIF') return [view.getUint16(6, true), view.getUint16(8, true)];
  if (ascii(bytes, 0, 2) === 'BM') return [view.getInt32(18, true), Math.abs(view.getInt32(22, true))];
  if (bytes[0] === 0xff && bytes[1] === 0xd8) {
    const frame = jpegFrame(view);
    return frame ? [view.getUint16(frame + 7), view.getUint16(frame + 5)] : undefined;
  }
  switch (ascii(bytes, 8, 16)) {
    case 'WEBPVP8X':
      return [1 + (view.getUint32(24, true) & 0xffffff), 1 + (view.getUint32(26, true) >>> 8)];
    case 'WEBPVP8L': {
      const sizes = view.getUint32(21, true);
      return [1 + (sizes & 0x3fff), 1 + ((sizes >>> 14) & 0x3fff)];
    }
    case 'WEBPVP8 ':
      return [view.getUint16(26, true) & 0x3fff, view.getUint16(28, true) & 0x3fff];
    default:
      return undefined;
  }
}

/** A picture of a few kilobytes can take gigabytes of memory and stall the window. */
export function isTooLargeToShow(bytes: Uint8Array): boolean {
  try {
    const [width, height] = sizeOf(bytes) ?? [0, 0];
    return width * height > MOST_PIXELS;
  } catch {
    // The header is incomplete, so the browser will draw nothing.
    return false;
  }
}

/** Start of a data URL with a picture. Excludes SVG, because an SVG file of a kilobyte can block the browser for ever. */
const PICTURE = /^\s*data:image\/[\w.*-]+(?:;[^,]*)?,/i;

/** Whether a data URL from an untrusted source may be shown. */
export function isHarmlessPicture(address: string): boolean {
  const [head] = PICTURE.exec(address) ?? [];
  if (!head) return false;
  if (!/;base64,$/i.test(head)) return false;
  try {
    const content = decodeURIComponent(address.slice(head.length));
    return !isTooLargeToShow(Uint8Array.from(atob(content), (char) => char.charCodeAt(0)));
  } catch {
    return false;
  }
}
