/*
 * Runs `stampToFile` on small PDFs that the tests build or damage on purpose, and judges the copy
 * mainly by its looks: `drawn` renders a page with `pdftoppm` and reads single pixels.
 * `beforeEach` gives each test a folder of its own and a path in `source`; a test writes its
 * document there, asks for a copy with settings from `anArea`, and looks for red, blue or white
 * around the expected edges. Where looks say too little, bytes, names or PDF objects are compared.
 * The programs `pdftoppm` and `mkfifo` must be installed.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { deflateSync } from 'node:zlib';
import { degrees, PDFArray, PDFDict, PDFDocument, PDFName, type PDFRef } from '@cantoo/pdf-lib';
import { beforeEach, describe, expect, it } from 'vitest';
import { withAbortSignal } from '../../../platform/crypto/threads/cancellation';
import type { PdfMarkedArea, StampAreaSettings } from '../../types/pdfStamp';
import { stampToFile } from './stampToFile';

/** 160 by 80 pixels, blue; its upper left quarter is red. */
const PICTURE =
  '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDABALDA4MChAODQ4SERATGCgaGBYWGDEjJR0oOjM9PDkzODdASFxOQERXRTc4UG1RV19iZ2hnPk1xeXBk' +
  'eFxlZ2P/2wBDARESEhgVGC8aGi9jQjhCY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2P/wAARCABQAKAD' +
  'ASIAAhEBAxEB/8QAFQABAQAAAAAAAAAAAAAAAAAAAAX/xAAUEAEAAAAAAAAAAAAAAAAAAAAA/8QAFwEBAQEBAAAAAAAAAAAAAAAAAAcGBf/EABkR' +
  'AQADAQEAAAAAAAAAAAAAAABjoeEVFv/aAAwDAQACEQMRAD8AigOW3gAAAAAAACOAqCcgAAAAAAALACXqMAAAAAAAAjgKgnIAAAAAAACwI4y/nZa1' +
  'o+9HeLAjh52WtO9HeLAjh52WtO9HeLAjh52WtO9HeLAjh52WtO9HeADUM4AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA//2Q==';

let folder: string;
let source: string;
// A fresh folder keeps the names of copies predictable, since a name already taken gets a number.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'stamp-'));
  source = join(folder, 'договор.pdf');
});

/**
 * `area` replaces whole properties, so a test that changes one padding must give both. `more` is
 * spread before `pdfMarkedArea` and therefore cannot replace it.
 */
const anArea = (area: PdfMarkedArea = {}, more: StampAreaSettings = {}): StampAreaSettings => ({
  pagesSelection: 'all',
  ...more,
  pdfMarkedArea: {
    pdfToImg: PICTURE,
    dimensionsDocument: { horizontalPadding: 20, verticalPadding: 30 },
    ...area,
  },
});

/** Pages of 300 by 200 points. Their size is inherited from the page tree, and their origin is not 0. */
async function aDocument(
  turns: readonly number[],
  useObjectStreams = true,
  change: (document: PDFDocument) => void = () => {},
): Promise<Buffer> {
  const document = await PDFDocument.create();
  for (const turn of turns) {
    const page = document.addPage();
    // `addPage` gives the page a box of its own, which would take precedence over the inherited
    // one.
    page.node.delete(PDFName.of('MediaBox'));
    page.setRotation(degrees(turn));
  }
  const { context, catalog } = document;
  catalog.Pages().set(PDFName.of('MediaBox'), context.obj([10, 20, 410, 320]));
  // 350 - 50 by 260 - 60 gives the visible 300 by 200 points, with the lower left corner at (50,
  // 60).
  catalog.Pages().set(PDFName.of('CropBox'), context.obj([50, 60, 350, 260]));
  change(document);
  return Buffer.from(await document.save({ useObjectStreams }));
}

/** Returns the colours of a page as drawn by `pdftoppm`, by the distance from its left and lower edge in points. */
function drawn(file: string, number: number) {
  // At 72 dots per inch one pixel is one point. Without an output name the picture goes to
  // standard output.
  const args = ['-r', '72', '-cropbox', '-f', String(number), '-l', String(number), file];
  const picture = execFileSync('pdftoppm', args);
  // For a page of 300 by 200 the header takes 15 bytes with its line ends. The pixels follow
  // directly, three bytes each.
  const [head = '', size = ''] =
    /^P6\s(\d+ \d+)\s255\s/.exec(picture.subarray(0, 20).toString('latin1')) ?? [];
  const [width = 0, height = 0] = size.split(' ').map(Number);
  return (x: number, y: number): string => {
    // Rows run from the top down, but `y` counts from below: (24, 66) on a page of 300 by 200 is
    // in row 134, so its pixel starts (134 * 300 + 24) * 3 = 120672 bytes after the header.
    const at = head.length + ((height - y) * width + x) * 3;
    const [red = 0, green = 0, blue = 0] = picture.subarray(at, at + 3);
    // Of the three expected colours only white has much green, so it is tested first. Comparing
    // red with blue then tolerates the inexact colours of a JPEG.
    return green > 200 ? 'white' : red > blue ? 'red' : 'blue';
  };
}

it.each([
  ['a list of objects as a stream', true],
  ['a list of objects as a table', false],
])(
  'puts the stamp upright where the reader sees the place, behind the old bytes: %s',
  async (_, hasStreams) => {
    const original = await aDocument([0, 90, 180, 270], hasStreams);
    writeFileSync(source, original);
    const copy = await stampToFile({ filePath: source, pdfArbitraryArea: anArea() });
    expect(copy).toBe(join(folder, 'договор_штамп.pdf'));
    // The copy may only append to the original, because an earlier signature covers exactly these
    // bytes.
    expect(readFileSync(copy).subarray(0, original.length).equals(original)).toBe(true);
    for (const page of [1, 2, 3, 4]) {
      const colour = drawn(copy, page);
      // The stamp is 80 by 40 points, so it reaches from 20 to 100 across and from 30 to 70
      // upwards; its red quarter ends at 60 across and begins at 50 upwards. Each point lies 4
      // points inside or outside an edge, so a turned, mirrored or shifted picture changes the
      // list.
      const seen = [
        colour(24, 66),
        colour(96, 66),
        colour(24, 34),
        colour(16, 66),
        colour(104, 34),
        colour(24, 74),
      ];
      expect(seen, `page ${page}`).toEqual(['red', 'blue', 'blue', 'white', 'white', 'white']);
    }
  },
);

describe('a document with peculiarities', () => {
  /** Returns the colours of the stamp's first quarter and of the area beside it, and whether the original bytes are kept. */
  const stamped = async (original: Buffer) => {
    // Each call overwrites `source`, so a test must await one before it starts the next.
    writeFileSync(source, original);
    const copy = await stampToFile({ filePath: source, pdfArbitraryArea: anArea() });
    const isAsBefore = readFileSync(copy).subarray(0, original.length).equals(original);
    return [drawn(copy, 1)(24, 66), drawn(copy, 1)(16, 66), isAsBefore];
  };

  it.each(['RC4-40', 'RC4-128', 'AES-128', 'AES-256'] as const)(
    'is stamped when %s hides it from nobody and its author allows remarks',
    async (algorithm) => {
      // An empty user password lets readers open the document without asking, while the owner
      // password guards the permissions.
      const protect = (annotating: boolean, userPassword: string, hasStreams: boolean) =>
        aDocument([0], hasStreams, (document) => {
          const permissions = { annotating };
          const passwords = { ownerPassword: 'x', userPassword };
          document.encrypt({ ...passwords, permissions, algorithm, allowWeakCryptography: true });
        });
      for (const hasStreams of [true, false])
        expect(await stamped(await protect(true, '', hasStreams))).toEqual(['red', 'white', true]);
      await expect(stamped(await protect(false, '', true))).rejects.toThrow('запретил добавлять');
      await expect(stamped(await protect(true, 'y', true))).rejects.toThrow('только с паролем');
    },
  );

  it.each([true, false])(
    'is written anew when its list of objects misleads its readers',
    async (hasStreams) => {
      // `latin1` maps each byte to one character and back, so binary parts survive being edited as
      // text.
      const original = (await aDocument([0], hasStreams)).toString('latin1');
      // A comment line after the first line moves all that follows: `%x` and its line end add 3
      // bytes, so the recorded places of objects are 3 too small.
      const shifted = (line: string) => Buffer.from(original.replace('\n', `\n%${line}\n`), 'latin1');
      expect(await stamped(shifted('x'))).toEqual(['red', 'white', false]);
      // The replacement has the same length, so all places stay right and only the way to the
      // catalog is lost.
      const rootless = Buffer.from(original.replace('/Root', '/Rood'), 'latin1');
      expect(await stamped(rootless)).toEqual(['red', 'white', false]);
      // Writing the document anew would break a signature. The mere text `/ByteRange`, here in a
      // comment line, is enough for a refusal.
      await expect(stamped(shifted('/ByteRange'))).rejects.toThrow('повреждён и подписан');
      // This needs the table variant, since object streams would hide `/Kids` in compressed data.
      const pageless = (await aDocument([0], false)).toString('latin1').replace('/Kids', '/None');
      for (const unreadable of ['Привет', pageless])
        await expect(stamped(Buffer.from(unreadable, 'latin1'))).rejects.toThrow('Документ PDF повреждён');
    },
  );

  it('is refused when it holds another version of what readers show', async () => {
    const isEncrypted = (document: PDFDocument) =>
      document.encrypt({ ownerPassword: 'x', userPassword: '', permissions: { annotating: true } });
    const originals = [true, false].flatMap((hasStreams) => [
      aDocument([0], hasStreams),
      aDocument([0], hasStreams, isEncrypted),
    ]);
    for (const original of await Promise.all(originals)) {
      const { catalog: root } = await PDFDocument.load(original, { password: '' });
      const page = root.Pages().Kids().get(0) as PDFRef;
      // A second object with the page's number, appended behind the end. The list of objects does
      // not mention it, but a reader that searches the file for objects would find it and might
      // show the page turned.
      const other = `${page.objectNumber} 0 obj\n<</Type /Page /Rotate 90 /Parent 1 0 R>>\nendobj\n`;
      const catalog = `99 0 obj\n${String(root)}\nendobj\ntrailer\n<</Root 99 0 R>>\n`;
      for (const addition of [other, catalog]) {
        const hidden = Buffer.concat([original, Buffer.from(addition)]);
        await expect(stamped(hidden)).rejects.toThrow('Документ PDF повреждён');
        // Three more bytes make the list wrong, so the refusal must also hold where the list
        // cannot be relied on.
        const isMisleading = Buffer.from(hidden.toString('latin1').replace('\n', '\n%x\n'), 'latin1');
        await expect(stamped(isMisleading)).rejects.toThrow('Документ PDF повреждён');
      }
    }
  });

  it('keeps a deleted page deleted', async () => {
    const original = await aDocument([0, 0], false);
    const { catalog } = await PDFDocument.load(original);
    const second = catalog.Pages().Kids().get(1) as PDFRef;
    // An entry of the table takes 20 bytes, and its letter stands at offset 17: for object 5 that
    // is 117 bytes after the start of entry 0. Writing `f` over `n` declares the object free. This
    // counts on a table that runs from object 0 without gaps.
    original.write('f', original.indexOf('0000000000') + 20 * second.objectNumber + 17);
    writeFileSync(source, original);
    // With the second page gone, the first one is the last and must get the stamp.
    const pdfArbitraryArea = anArea({}, { pagesSelection: 'last' });
    const copy = await stampToFile({ filePath: source, pdfArbitraryArea });
    expect(drawn(copy, 1)(24, 66)).toBe('red');
  });

  it('may say wrongly where a list of objects stands', async () => {
    const original = (await aDocument([0], false)).toString('latin1');
    // A second section of the list, linked to the first by `/Prev`. It places object 98 at byte 3,
    // although that object begins where the original ends.
    const addition = [
      '98 0 obj <</Type /XRef /Size 0 /W [1 1 1] /Length 0>> stream\n\nendstream endobj',
      'xref\n98 1\n0000000003 00000 n ',
      `trailer <</Size 99 /Root 2 0 R /Prev ${/startxref\s(\d+)/.exec(original)![1]}>>`,
    ].join('\n');
    // `startxref` must point exactly at the new table, or the whole list would be wrong and not
    // just one entry.
    const start = original.length + addition.indexOf('xref\n98');
    const whole = `${original}${addition}\nstartxref\n${start}\n%%EOF\n`;
    expect(await stamped(Buffer.from(whole, 'latin1'))).toEqual(['red', 'white', true]);
  });

  it('is stamped in a moment, however much its packed parts claim to hold', async () => {
    const original = (await aDocument([0])).toString('latin1');
    // These 3000 objects all begin at offset 0, so each is the same array of 30,000 numbers.
    // Reading them one by one would produce 90 million numbers from a small file.
    const places = Array.from({ length: 3000 }, (_, index) => `${index + 100} 0 `).join('');
    const same = `${places}[${'0 '.repeat(30_000)}]`;
    // This is 100 MB of text, packed here and once more by `packed`, hence the doubled filter.
    const huge = deflateSync(`100 0 [${'0 '.repeat(50_000_000)}]`);
    // `first` is the length of the index before the objects: 6 for one entry `100 0 `, and 20,100
    // for `places`, which has 900 entries of 6 characters and 2100 of 7.
    const packed = (filter: string, first: number, count: number, text: string | Buffer) =>
      `99 0 obj\n<</Type /ObjStm /N ${count} /First ${first} /Filter ${filter}>>\nstream\n${deflateSync(text).toString('latin1')}\nendstream\nendobj\n`;
    // Only the colour is compared, so the copy may keep the old bytes or not. No time is measured;
    // slowness would show as a timeout of the test runner.
    for (const hostile of [
      original
        .replace(/\/Size \d+/, '/Size 999999999999')
        .replace(/\/Index \[ 0 \d+/, '/Index [ 0 999999999999'),
      original.replace(/\/W \[ \d+/, '/W [ 999999999999'),
      original + packed('/FlateDecode', places.length, 3000, same),
      original + packed('[/FlateDecode /FlateDecode]', 6, 1, huge),
    ])
      expect((await stamped(Buffer.from(hostile, 'latin1')))[0]).toBe('red');
  });

  it('puts no stamp on what still waits for one when the work is stopped', async () => {
    writeFileSync(source, await aDocument([0]));
    const stop = new AbortController();
    const copies = withAbortSignal(stop.signal, () =>
      [1, 2, 3, 4].map(() => stampToFile({ filePath: source, pdfArbitraryArea: anArea() })),
    );
    stop.abort();
    const ends = await Promise.allSettled(copies);
    // The first call may get its turn before the stop, so its outcome is left open.
    expect(ends.slice(1).map(({ status }) => status)).toEqual(['rejected', 'rejected', 'rejected']);
  });

  it('holds up no other while its drive is silent, and nobody once the work is stopped', async () => {
    writeFileSync(source, await aDocument([0]));
    const silent = join(folder, 'сеть.pdf');
    // Opening a named pipe for reading waits until somebody opens it for writing, much like a
    // drive that does not answer.
    execFileSync('mkfifo', [silent]);
    const stop = new AbortController();
    const waiting = withAbortSignal(stop.signal, () =>
      stampToFile({ filePath: silent, pdfArbitraryArea: anArea() }),
    );
    // This would hang if the call had to queue behind the silent one.
    expect(await stampToFile({ filePath: source, pdfArbitraryArea: anArea() })).toContain('договор_штамп');
    stop.abort();
    await expect(waiting).rejects.toThrow('Операция отменена');
    // Opening the pipe for writing releases a read that still waits in the background.
    writeFileSync(silent, '');
  });

  it('passes over no page that readers show, and refuses one that it cannot read', async () => {
    const original = (await aDocument([0, 0], false)).toString('latin1');
    // `replace` changes the first match only, and each replacement is as long as the part, so the
    // places of objects stay right. The line end in the part keeps `/Type /Pages` from matching.
    const damaged = (part: string, by: string) =>
      writeFileSync(source, Buffer.from(original.replace(part, by), 'latin1'));
    damaged('/Type /Page\n', '/Tipe /Page\n');
    const copy = await stampToFile({ filePath: source, pdfArbitraryArea: anArea() });
    expect([1, 2].map((page) => drawn(copy, page)(24, 66))).toEqual(['red', 'red']);
    damaged('/Type /Page\n', '/Type >Page\n');
    await expect(stampToFile({ filePath: source, pdfArbitraryArea: anArea() })).rejects.toThrow('повреждён');
  });

  it('shows the stamp also where readers draw the form themselves', async () => {
    // `NeedAppearances` asks readers to generate the looks of fields instead of using the stored
    // ones, and the picture must survive that.
    const original = await aDocument([0], true, ({ catalog, context }) =>
      catalog.set(PDFName.of('AcroForm'), context.obj({ Fields: [], NeedAppearances: true })),
    );
    expect(await stamped(original)).toEqual(['red', 'white', true]);
  });

  // With a unit of 2 points, the stamp measures 40 by 20 units and its distances are 10 and 15,
  // which added to the corner (50, 60) gives (60, 75). An unusable `CropBox` gives way to the
  // `MediaBox` with its corner (10, 20), so the stamp starts at (30, 50).
  it.each<[string, Record<string, number | number[]>, readonly number[]]>([
    ['are measured in larger units than points', { UserUnit: 2 }, [60, 75, 40, 20]],
    ['are cut to nothing', { CropBox: [0, 0, 0, 0] }, [30, 50, 80, 40]],
    ['are cut outside of their sheet', { CropBox: [900, 900, 950, 950] }, [30, 50, 80, 40]],
  ])('may have pages that %s', async (_, changes, [x, y, width, height]) => {
    const original = await aDocument([0], true, (document) => {
      // A box set on the page itself takes precedence over the inherited one.
      for (const change of document.context.obj(changes).entries()) document.getPage(0).node.set(...change);
    });
    writeFileSync(source, original);
    const copy = await stampToFile({ filePath: source, pdfArbitraryArea: anArea() });
    const [page] = (await PDFDocument.load(readFileSync(copy))).getPages();
    const rectangle = page!.node.Annots()!.lookup(0, PDFDict).lookup(PDFName.of('Rect'), PDFArray);
    expect(rectangle.asRectangle()).toEqual({ x, y, width, height });
  });
});

it('adds one more stamp to a copy that has some, each a field of its own over one picture', async () => {
  writeFileSync(source, await aDocument([0, 0]));
  const first = await stampToFile({ filePath: source, pdfArbitraryArea: anArea() });
  // 150 lies beyond the first stamp's right edge at 100, so the two do not meet.
  const moved = { dimensionsDocument: { horizontalPadding: 150, verticalPadding: 30 } };
  const second = await stampToFile({ filePath: first, pdfArbitraryArea: anArea(moved) });
  expect([drawn(second, 2)(24, 66), drawn(second, 2)(154, 66)]).toEqual(['red', 'red']);

  const { catalog, context } = await PDFDocument.load(readFileSync(second));
  const fields = catalog.lookup(PDFName.of('AcroForm'), PDFDict).lookup(PDFName.of('Fields'), PDFArray);
  const names = fields.asArray().map((field) => String(context.lookup(field, PDFDict).get(PDFName.of('T'))));
  // Fields of one form need different names, so the second run adds a suffix. The parentheses
  // belong to the PDF notation of strings.
  expect(names).toEqual(['(stamp 1)', '(stamp 2)', '(stamp 1-2)', '(stamp 2-2)']);
  const pictures = context
    .enumerateIndirectObjects()
    .filter(([, object]) => String(object).includes('/DCTDecode'));
  // Each run stores its picture once for both pages: four fields, two pictures.
  expect(pictures).toHaveLength(2);
});

it('hides no earlier stamp: the next one stands above it, or below where there is no room', async () => {
  writeFileSync(source, await aDocument([0, 90, 180, 270]));
  const inPlaceOf = async (filePath: string, verticalPadding: number) =>
    stampToFile({
      filePath,
      pdfArbitraryArea: anArea({ dimensionsDocument: { horizontalPadding: 20, verticalPadding } }),
    });
  // The first stamp ends at 70. The tested points fit a gap of 4, which puts the second at 74 to
  // 114.
  const twice = await inPlaceOf(await inPlaceOf(source, 30), 30);
  // The third stamp takes 160 to 200. Above it a page 200 points high has no room, so the fourth
  // goes below, with its top near 156; on a page 300 points high it goes above, with its top near
  // 244.
  const full = await inPlaceOf(await inPlaceOf(twice, 160), 160);
  for (const page of [1, 2, 3, 4]) {
    // Every other page is turned by 90 degrees, and so it is higher.
    const tops = [66, 110, 196, page % 2 === 1 ? 152 : 240].map((y) => drawn(full, page)(24, y));
    expect([page, ...tops]).toEqual([page, 'red', 'red', 'red', 'red']);
    expect(drawn(full, page)(24, 72)).toBe('white');
  }
});

it('refuses a document that its author has certified against changes', async () => {
  const certified = (P?: number) =>
    aDocument([0], true, ({ catalog, context }) =>
      catalog.set(
        PDFName.of('Perms'),
        context.obj({
          DocMDP: { Reference: [{ TransformMethod: 'DocMDP', TransformParams: P ? { P } : {} }] },
        }),
      ),
    );
  const stamp = async (P?: number) => {
    writeFileSync(source, await certified(P));
    return stampToFile({ filePath: source, pdfArbitraryArea: anArea() });
  };
  expect(await stamp(3)).toContain('_штамп');
  // Without `P` the PDF standard assumes 2, which allows no annotations; only 3 does.
  for (const P of [1, 2, undefined]) await expect(stamp(P)).rejects.toThrow('запретил добавлять');
});

it('stamps the chosen pages only, and writes nothing when one of them cannot take the stamp', async () => {
  writeFileSync(source, await aDocument([0, 0, 0]));
  const stamped = async (settings: StampAreaSettings) => {
    const copy = await stampToFile({ filePath: source, pdfArbitraryArea: anArea({}, settings) });
    return [1, 2, 3].filter((page) => drawn(copy, page)(24, 66) === 'red');
  };
  // The order of the numbers does not matter, as `stamped` looks at the pages from 1 to 3.
  expect(await stamped({ pagesSelection: 'some', pageNumbers: [3, 1] })).toEqual([1, 3]);
  expect(await stamped({ pagesSelection: 'last' })).toEqual([3]);
  await expect(stamped({ pagesSelection: 'some', pageNumbers: [] })).rejects.toMatchObject({
    text: 'Не указаны номера страниц для штампа',
  });
  // The two successful runs took the plain name and `(1)`. This listing is the state that the
  // failures below must leave unchanged.
  const present = readdirSync(folder);
  expect(present).toContain('договор_штамп(1).pdf');

  // In the first case page 1 can take the stamp and page 4 does not exist, so the failure comes
  // after work on page 1 has been done.
  for (const [area, page] of [
    [anArea({}, { pagesSelection: 'some', pageNumbers: [1, 4] }), 4],
    [anArea({ scaleImage: 4 }), 1],
  ] as const) {
    await expect(stampToFile({ filePath: source, pdfArbitraryArea: area })).rejects.toMatchObject({
      title: `Не удалось добавить изображение штампа на страницу ${page} в файл ${source}`,
      text: expect.stringMatching(/^addWidgetWithPicture: /) as string,
    });
  }
  await expect(stampToFile({ filePath: source })).rejects.toMatchObject({
    title: 'Отсутствует информация об области подписи',
  });
  expect(readdirSync(folder)).toEqual(present);
});

it('moves a stamp onto a page that ends before its place', async () => {
  writeFileSync(source, await aDocument([0]));
  const dimensionsDocument = { horizontalPadding: 500, verticalPadding: -20 };
  const copy = await stampToFile({ filePath: source, pdfArbitraryArea: anArea({ dimensionsDocument }) });
  // The stamp is moved to 300 - 80 = 220 across and up to 0, so it ends at 300 and 40. Both points
  // lie 4 points inside its opposite corners.
  expect([drawn(copy, 1)(224, 36), drawn(copy, 1)(296, 4)]).toEqual(['red', 'blue']);
});

it('keeps the distances from the edges of a page that is no A4', async () => {
  writeFileSync(source, await aDocument([0, 90]));
  const area = (
    horizontalPadding: number,
    verticalPadding: number,
    place: PdfMarkedArea['placementOnPage'],
  ) => anArea({ dimensionsDocument: { horizontalPadding, verticalPadding }, placementOnPage: place });
  // One stamp is 20 points from the right edge of an A4 page and 30 from the upper edge, the other one in the middle.
  const corner = area(595 - 80 - 20, 841 - 40 - 30, { horizontal: 'right', vertical: 'top' });
  const middle = area((595 - 80) / 2, (841 - 40) / 2, { horizontal: 'center', vertical: 'center' });
  const [inCorner, inMiddle] = [
    await stampToFile({ filePath: source, pdfArbitraryArea: corner }),
    await stampToFile({ filePath: source, pdfArbitraryArea: middle }),
  ];
  for (const [page, width, height] of [
    [1, 300, 200],
    [2, 200, 300],
  ] as const) {
    // The row `y + 36` crosses the upper half of the stamp, where red is on the left and blue on
    // the right. On page 1 the corner stamp starts at (200, 130) and the middle one at (110, 80).
    const seen = (file: string, x: number, y: number) =>
      [x - 4, x + 4, x + 76, x + 84].map((across) => drawn(file, page)(across, y + 36));
    const whole = ['white', 'red', 'blue', 'white'];
    expect(seen(inCorner, width - 100, height - 70)).toEqual(whole);
    expect(seen(inMiddle, (width - 80) / 2, (height - 40) / 2)).toEqual(whole);
  }
});

it('shortens a name that leaves no room for what the copy is called', async () => {
  // 122 Cyrillic letters take 244 bytes in UTF-8, and `.pdf` makes 248. `_штамп` would add 11 and
  // exceed the 255 bytes that common file systems allow.
  const long = join(folder, `${'д'.repeat(122)}.pdf`);
  writeFileSync(long, await aDocument([0]));
  const copy = await stampToFile({ filePath: long, pdfArbitraryArea: anArea() });
  expect(copy).toMatch(/\/д+_штамп\.pdf$/);
});

it('takes no name beside which the signature of an earlier copy lies', async () => {
  const path = join(folder, 'счёт.pdf');
  writeFileSync(path, await aDocument([0]));
  // Only the signature exists, not its document. A new copy under the plain name would seem to
  // belong to it.
  writeFileSync(join(folder, 'счёт_штамп.pdf.sig'), '');
  const copy = await stampToFile({ filePath: path, pdfArbitraryArea: anArea() });
  expect(basename(copy)).toBe('счёт_штамп(1).pdf');
});
