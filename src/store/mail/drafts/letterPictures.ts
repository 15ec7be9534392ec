import { copiedImageCid, parseCidAddress, addLetterToCid } from '../../../shared/mail/cidAddress';
import { findBodyTag } from '../../../shared/mail/quoteLetter';

const CID = /^\s*cid:\s*/i;

/** Finds pictures with a parser, because HTML can encode an address in many ways: "&#99;id:logo" means "cid:logo". */
function parse(html: string): { readonly pictures: readonly Element[]; readonly write: () => string } {
  let root: ParentNode;
  let write: () => string;
  if (findBodyTag(html)) {
    const page = new DOMParser().parseFromString(html, 'text/html');
    root = page;
    write = () => `${page.doctype ? '<!DOCTYPE html>' : ''}${page.documentElement.outerHTML}`;
  } else {
    const part = document.createElement('template');
    part.innerHTML = html;
    root = part.content;
    write = () => part.innerHTML;
  }
  const pictures = [...root.querySelectorAll('img[src]')].filter((one) => CID.test(one.getAttribute('src')!));
  return { pictures, write };
}

/** Browsers treat `<image>` like `<img>`. */
const mayHavePictures = (html: string): boolean => /<im(g|age)\b/i.test(html);

const cidOf = (picture: Element): string => picture.getAttribute('src')!.replace(CID, '').trim();

/** The content ids of the pictures that a text shows. */
export const cidsIn = (html: string): string[] =>
  mayHavePictures(html) ? parse(html).pictures.map(cidOf) : [];

function rename(html: string, change: (cid: string) => string): string {
  if (!mayHavePictures(html)) return html;
  const { pictures, write } = parse(html);
  let isChanged = false;
  for (const picture of pictures) {
    const cid = cidOf(picture);
    const next = change(cid);
    if (next === cid) continue;
    picture.setAttribute('src', `cid:${next}`);
    isChanged = true;
  }
  return isChanged ? write() : html;
}

/** Adds `?letter=ID` to the addresses of pictures, so that they still refer to this letter when another one quotes it. */
export const picturesWithLetter = (html: string, previewId: number): string =>
  rename(html, (cid) => addLetterToCid(cid, previewId));

/** Removes `?letter=ID` from the addresses of pictures. Untrusted text could otherwise include pictures of other letters. */
export const withOwnPictures = (html: string): string =>
  rename(html, (cid) => parseCidAddress(`cid:${cid}`)?.cid ?? cid);

/** Changes the addresses of pictures from other letters to the ids under which `attachmentsFor` attaches them. */
export const withCarriedPictures = (html: string): string => rename(html, copiedImageCid);
