import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model';

/** Text without any looks as it stands: lines stay lines, and an empty one parts two paragraphs. */
export function readPastedText(text: string, place: ResolvedPos): Slice {
  const { schema } = place.doc.type;
  const marks = place.marks();
  const paragraphs = text
    .replace(/\r\n?/g, '\n')
    .split('\n\n')
    .map((paragraph) => {
      const lines = paragraph.split('\n').map((line) => (line ? [schema.text(line, marks)] : []));
      const content = lines.flatMap((line, index) =>
        index > 0 ? [schema.nodes.hardBreak!.create(), ...line] : line,
      );
      return schema.nodes.paragraph!.create(null, content);
    });
  return new Slice(Fragment.from(paragraphs), 1, 1);
}
