/** What is wrong with a text of a form. */
type Check = (text: string) => string | undefined;

export const required =
  (missing: string, most = 256): Check =>
  (text) => {
    if (!text) return missing;
    return text.length > most ? `Максимальная длина – ${most} символов` : undefined;
  };

/** Whole numbers between the two; nothing is one as well. */
export const wholeNumber =
  (least: number, most: number, wrong: string): Check =>
  (text) =>
    text === '' || (/^\d+$/.test(text) && Number(text) >= least && Number(text) <= most) ? undefined : wrong;
