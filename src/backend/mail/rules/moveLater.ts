import { ONE_DAY } from '../../../constants';
import { groupByKey } from '../../../shared/lists';
import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule } from '../../../types/mailRules';
import type { LetterToWrite } from '../../database/messages/lettersToWrite';
import { dataBase } from '../../singletons';
import { reasonsOf } from '../sending/AutomaticSender';
import { moveToFolder } from './moveToFolder';
import type { MatchedByRule } from './performActions';
import { readLetterOf } from './ruledLetter';
import { tellRuleErrors } from './tellRuleErrors';
import { sayingThatItIsTriedAgain, TRIED_AGAIN_AFTER_MS } from './triedAgain';

/** No server is away for longer: it refuses the letters. */
const GIVEN_UP_AFTER_MS = 30 * ONE_DAY;

/** Moves letters as a rule says. Is rejected when some have to stay; they are moved later on if their folder still exists. */
export async function moveOrPutOff(
  letters: readonly MatchedByRule[],
  { id: idRule, action }: MailProcessingRule,
): Promise<void> {
  const targetFolderId = action.moveToFolderId ?? 0;
  try {
    await moveToFolder(
      letters.map(({ id }) => id),
      targetFolderId,
    );
  } catch (error) {
    const places = dataBase.getMessagePlaces(letters.map(({ id }) => id));
    const orders = letters.flatMap(({ id: previewId, accountId }): LetterToWrite[] => {
      const fromFolder = places.get(previewId)?.folderId ?? targetFolderId;
      return fromFolder === targetFolderId ? [] : [{ previewId, accountId, idRule, fromFolder }];
    });
    if (orders.length === 0 || !isThere(targetFolderId)) throw error;
    putOff(orders);
    throw new Error(sayingThatItIsTriedAgain(reasonsOf(error)), { cause: error });
  }
}

const isThere = (folderId: number): boolean => Boolean(folderId && dataBase.getFolderById(folderId).name);

const putOff = (orders: readonly LetterToWrite[]): void =>
  dataBase.transaction(() => orders.forEach((order) => dataBase.writeLater(order, TRIED_AGAIN_AFTER_MS)));

/** Moves what had to stay before, unless the user has put it elsewhere since. Gives what will not be moved any more. */
export async function moveAgain(
  accountId: number,
  rules: readonly MailProcessingRule[],
): Promise<ErrorMsg[]> {
  const orders = dataBase.getLettersToMove(accountId);
  // Read before the first of them is moved: several rules may say something about a letter.
  const places = dataBase.getMessagePlaces(orders.map(({ previewId }) => previewId));
  const errorMsgs: ErrorMsg[] = [];
  for (const [idRule, ofRule] of groupByKey(orders, (order) => order.idRule)) {
    const rule = rules.find(({ id, enable, action }) => id === idRule && enable && action.moveTo);
    const action = rule?.action;
    const left: typeof ofRule = [];
    for (const order of ofRule) {
      const isInPlace = places.get(order.previewId)?.folderId === order.fromFolder;
      if (rule && isInPlace && (await readLetterOf(rule, order.previewId))) left.push(order);
    }
    const ids = left.map(({ previewId }) => previewId);
    const cause = ids.length > 0 ? await failureOf(moveToFolder(ids, action?.moveToFolderId)) : undefined;
    const now = dataBase.getMessagePlaces(ids);
    const isWaiting = ({ previewId, fromFolder, since }: (typeof orders)[number]) =>
      cause !== undefined &&
      now.get(previewId)?.folderId === fromFolder &&
      isThere(action?.moveToFolderId ?? 0) &&
      Date.now() - since < GIVEN_UP_AFTER_MS;
    const waiting = new Set(left.filter(isWaiting));
    putOff([...waiting]);
    const done = ofRule.filter((order) => !waiting.has(order));
    dataBase.transaction(() => done.forEach((order) => dataBase.forgetLetterToWrite(order)));
    if (cause !== undefined && waiting.size === 0) errorMsgs.push(...tellRuleErrors(idRule, [cause]));
  }
  return errorMsgs;
}

const failureOf = (work: Promise<void>): Promise<string | undefined> => work.then(() => undefined, reasonsOf);
