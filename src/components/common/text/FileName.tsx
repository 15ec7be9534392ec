import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';

/** A file name or path. Direction marks are made visible, so that they cannot hide the extension or reverse other text. */
export const FileName = ({ name }: { readonly name: string }) => (
  <bdi dir="ltr">{showDirectionMarks(name)}</bdi>
);
