import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';

/** The name or path of a file as it is: nothing in it can hide its ending or turn the text around it. */
export const FileName = ({ name }: { readonly name: string }) => (
  <bdi dir="ltr">{showDirectionMarks(name)}</bdi>
);
