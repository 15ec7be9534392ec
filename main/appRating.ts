/*
 * Sends a user's rating of the program to a web address as a multipart form, and turns anything
 * thrown on the way into a titled failure.
 */
import { exchange } from '../platform/http/exchange';
import { failure, messageOf } from '../src/backend/failure';
import { TOKEN_APP_EVALUATION, URL_APP_EVALUATION } from '../src/constants/build';

/**
 * Objects become JSON, and null becomes the text `null`. JSON.stringify returns undefined for
 * undefined, which gives an empty field.
 */
const fieldText = (value: unknown): string =>
  typeof value === 'object' || value === undefined ? (JSON.stringify(value) ?? '') : String(value);

/** Posts the rating as a form, one part for each field. `success` is false for any status but 200. */
export async function sendAppEvaluation(
  rating: Readonly<Record<string, unknown>>,
  { url, token } = { url: URL_APP_EVALUATION, token: TOKEN_APP_EVALUATION },
): Promise<{ success: boolean }> {
  try {
    if (!url) throw new Error('Адрес для оценок не задан');
    const form = new FormData();
    for (const [name, value] of Object.entries(rating)) form.append(name, fieldText(value));
    // This request is never sent: it only encodes the form. Its content type names the boundary
    // between the parts, so header and body must come from the same request.
    const request = new Request(url, { method: 'POST', body: form });
    const { statusCode } = await exchange({
      url,
      method: 'POST',
      headers: {
        'content-type': request.headers.get('content-type') ?? '',
        authorization: `Bearer ${token}`,
      },
      body: new Uint8Array(await request.arrayBuffer()),
      timeoutMs: 60_000,
    });
    return { success: statusCode === 200 };
  } catch (error) {
    throw failure({
      title: 'Ошибка отправки оценки приложения',
      text: `sendAppEvaluation: ${messageOf(error)}`,
    });
  }
}
