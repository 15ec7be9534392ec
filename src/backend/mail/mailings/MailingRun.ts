import { basename, dirname, join } from 'node:path';
import { SECTION } from '../../../constants/sections';
import { isDiskFull } from '../../../shared/text/causeInWords';
import type { ErrorMsg } from '../../../types/errors';
import type { MailOperationResult } from '../../../types/mailResults';
import type { MailingSettings } from '../../../types/mailRules';
import type { SendError, SendObstacle } from '../../../types/messages';
import type { MailingUnderWay } from '../../database/accounts/mailingsUnderWay';
import { failure, isErrorMsg, messageOf } from '../../failure';
import { logger } from '../../journal';
import { dataBase } from '../../singletons';
import { AutomaticSender, obstacleIn, reasonsOf } from '../sending/AutomaticSender';
import { letterWithFile } from './letterWithFile';
import { moveOrDeleteMailedFile, type FileAction } from './moveOrDeleteMailedFile';
import { isFresh, isStillThere, listFiles, unchanged, type WatchedFile } from './watchedFiles';

export const MAILING = { service: SECTION.mail, operation: 'Автоматическая рассылка' };

export interface MailingFailure extends ErrorMsg {
  readonly idMailing: string;
}

const activeMailings = (): MailingSettings[] => Object.values(dataBase.getActiveMailingSettings()).flat();

/** As files in it name it, however the user has written it. */
const plain = (folder: string): string => dirname(join(folder, 'file'));

/** Watched folders, and those where a killed process has left a file. */
export const foldersToMail = (): ReadonlySet<string> =>
  new Set([
    ...dataBase.getMailingsUnderWay().map(({ path }) => dirname(path)),
    ...activeMailings().flatMap(({ foldersPaths }) => foldersPaths.map(({ value }) => plain(value))),
  ]);

/** What the runs have to know of one another, for as long as the process lives. */
export class MailingMemory {
  /** Whether letters have gone out, by Message-ID, for as long as the store has not taken it in. */
  readonly outcomes = new Map<string, boolean>();
  /** How often in a row a server could not be reached for a file, or has put it off; and not be reached for any of a folder. */
  readonly delays = new Map<string, number>();
  /** How often each file was tried that is still there. */
  readonly tries = new Map<string, number>();
  /** Each run finishes the file in hand and begins no other. */
  isStopped = false;
}

/** Another one may come under its name: a report may be written anew each day. */
const keyOf = ({ path, modified }: Pick<WatchedFile, 'path' | 'modified'>): string => `${modified} ${path}`;
const keyOfAll = ({ path, accountId }: MailingUnderWay): string => `${accountId} ${dirname(path)}`;

/** A server that puts off letters of strangers takes them the next time: that is not worth a word. */
const DELAYS_UNTIL_TOLD = 2;

/**
 * Mails the files of one watched folder, for all mailings that it has. There may be thousands: each is told of at once. What fails
 * stops nothing else.
 */
export class MailingRun {
  readonly results: MailOperationResult[] = [];
  /** `finishInterruptedAction` waits until somebody who writes a file has had the time to go on. */
  constructor(
    private readonly folder: string,
    private readonly sender: AutomaticSender,
    private readonly settle: () => Promise<unknown>,
    private readonly memory: MailingMemory,
    private readonly tellFailure: (record: MailingFailure) => void,
  ) {}

  async run(): Promise<void> {
    if (await dataBase.isDriveAway(this.folder).catch(() => false)) return;
    await this.attempt('0', () => this.finishInterrupted());
    await this.attempt('0', async () => {
      let first: MailingSettings | undefined;
      for (const [accountId, mailings] of Object.entries(dataBase.getActiveMailingSettings()))
        for (const mailing of mailings.filter((one) => this.isWatchedBy(one))) {
          if (first) this.tellOfRival(mailing, first);
          first ??= mailing;
          await this.attempt(mailing.id, () => this.mailFiles(Number(accountId), mailing.id));
        }
    });
  }

  /** Whichever sends a file takes it away: the recipients of the other never get it. */
  private tellOfRival({ id, name }: MailingSettings, first: MailingSettings): void {
    const text = `Каждый файл из папки ${this.folder} отправляет только одна из них – "${first.name}" или "${name}". Чтобы его получали все, укажите всех получателей в одной рассылке`;
    this.fail(id, 'Папка для сканирования указана в двух рассылках', text);
  }

  private isWatchedBy({ foldersPaths }: MailingSettings): boolean {
    return foldersPaths.some(({ value }) => plain(value) === this.folder);
  }

  private async attempt(idMailing: string, work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      const text = isErrorMsg(error) ? error.text : messageOf(error);
      this.fail(idMailing, 'Ошибка автоматической отправки', text ?? '');
    }
  }

  private fail(idMailing: string, title: string, text: string): void {
    this.tellFailure({ idMailing, ...failure({ ...MAILING, title, text }) });
  }

  private async mailFiles(accountId: number, idMailing: string): Promise<void> {
    const { files, obstacles } = await listFiles(this.folder);
    for (const text of obstacles) this.fail(idMailing, 'Ошибка отправки файла', text);
    await this.mailInTurn(
      accountId,
      idMailing,
      files.filter((file) => !isFresh(file)),
    );
    const fresh = files.filter(isFresh);
    if (fresh.length === 0 || this.memory.isStopped) return;
    await this.settle();
    await this.mailInTurn(accountId, idMailing, await unchanged(this.folder, fresh));
  }

  private async mailInTurn(
    accountId: number,
    idMailing: string,
    files: readonly WatchedFile[],
  ): Promise<void> {
    const { tries } = this.memory;
    const triesOf = (file: WatchedFile) => tries.get(keyOf(file)) ?? 0;
    // One may be too large for the disk, or silence its server each time: it keeps the others waiting no more than once.
    for (const file of files.toSorted((one, other) => triesOf(one) - triesOf(other))) {
      // Files that nobody has tried to send are left alone until the server can be reached.
      if (this.memory.isStopped || this.sender.isUnreachable(accountId)) return;
      // The user may have stopped the mailing since, or have written to the wrong people.
      const mailing = dataBase.getActiveMailingSettings()[accountId]?.find(({ id }) => id === idMailing);
      if (!mailing || !this.isWatchedBy(mailing)) return;
      const { path } = file;
      if (dataBase.isfileRegisteredAsMailingFileError(path, file) || dataBase.isMailingUnderWay(path))
        continue;
      // The letters before it may have taken hours.
      if (!(await isStillThere(file))) continue;
      tries.set(keyOf(file), triesOf(file) + 1);
      await this.mailFile(accountId, mailing, file);
    }
  }

  private async mailFile(accountId: number, mailing: MailingSettings, file: WatchedFile): Promise<void> {
    const letter = letterWithFile(accountId, mailing, file);
    const underWay = { ...file, accountId, mailing, messageId: letter.message.Message_ID! };
    const notStored: unknown[] = [];
    const begin = () => {
      try {
        dataBase.beginMailing(underWay);
      } catch (error) {
        notStored.push(error);
        throw error;
      }
    };
    try {
      this.results.push(await this.sender.send(letter, begin));
      this.memory.outcomes.set(underWay.messageId, true);
    } catch (error) {
      const errors = error as readonly SendError[];
      const isSent = errors.some(({ sent }) => sent);
      // A full disk would keep the next files from being sent, too.
      const ownFailure = notStored[0] ?? (!isSent && errors.find(isDiskFull));
      if (ownFailure) throw ownFailure;
      if (!isSent && obstacleIn(errors) === 'uncertain') return this.leaveUncertain(underWay);
      this.memory.outcomes.set(underWay.messageId, isSent);
      if (!isSent) return this.leaveUnsent(underWay, errors);
      for (const { title = '', text = '' } of errors) this.fail(mailing.id, title, text);
    }
    return this.finishSent(underWay);
  }

  /** Only a server that will never take the letter decides about its file. Otherwise it is tried again with the next pass. */
  private async leaveUnsent(file: MailingUnderWay, errors: readonly SendError[]): Promise<void> {
    const { mailing, path } = file;
    const { errorFileActions: action, folderPathForErrors: folder } = mailing;
    const obstacle = obstacleIn(errors);
    const isRefused = obstacle === 'refused' || obstacle === 'tooLarge';
    if (obstacle && !isRefused && !this.isWorthTelling(file, obstacle)) return this.end(file);
    const isTaken = isRefused && (action === 'move' || action === 'delete');
    const fate = !isTaken
      ? 'Файл остаётся в папке, программа отправит его ещё раз'
      : action === 'move'
        ? `Файл перемещается в папку ${folder}`
        : 'Файл удаляется';
    const [title, what] =
      obstacle === 'tooLarge'
        ? [
            'Ошибка отправки файла',
            `Файл "${basename(path)} не отправлен из-за превышения максимального разрешённого размера"`,
          ]
        : ['Ошибка отправки файла в сообщении', `Ошибка отправки файла "${basename(path)}"`];
    this.fail(mailing.id, title, `${what}:\n\n${fate}.\n\n${reasonsOf(errors)}`);
    if (isTaken) await this.finish(file, { action, folder });
    else this.end(file);
  }

  private isWorthTelling(file: MailingUnderWay, obstacle: SendObstacle): boolean {
    const { delays } = this.memory;
    // Each pass tries another file with a server that cannot be reached.
    const keys = obstacle === 'unreachable' ? [keyOf(file), keyOfAll(file)] : [keyOf(file)];
    for (const key of keys) delays.set(key, (delays.get(key) ?? 0) + 1);
    return Math.max(...keys.map((key) => delays.get(key)!)) === DELAYS_UNTIL_TOLD;
  }

  /** It may have been received, so the user has to decide. */
  private leaveUncertain(file: MailingUnderWay): void {
    const text = `Отправка файла "${basename(file.path)}" была прервана: неизвестно, получено ли письмо. Чтобы отправить файл ещё раз, уберите его из папки, а через несколько минут верните.`;
    this.fail(file.mailing.id, 'Ошибка отправки файла', text);
    if (this.keepFromMailing(file, text)) this.end(file);
  }

  private async finishSent(file: MailingUnderWay): Promise<void> {
    const { path, mailing } = file;
    for (const key of [keyOf(file), keyOfAll(file)]) this.memory.delays.delete(key);
    this.memory.tries.delete(keyOf(file));
    const addresses = mailing.recipients.map(({ email }) => `\n - ${email}`).join('');
    const text = `Файл "${basename(path)} отправлен${addresses && ` получателям:\n${addresses}`}\n\n`;
    logger.info(failure({ ...MAILING, title: 'Отправлены файлы', text }));
    await this.finish(file, { action: mailing.sentFileActions, folder: mailing.folderPathForProcessed });
  }

  /** Takes the file out of its folder. Where that fails it stays and is not mailed again. */
  private async finish(file: MailingUnderWay, { action, folder }: FileAction): Promise<void> {
    const { path, mailing } = file;
    const name = basename(path);
    try {
      // Another file that has come in its place meanwhile has not been sent.
      const isSent = () => isStillThere(file);
      if (await isSent())
        await moveOrDeleteMailedFile(path, { action, folder }, mailing, activeMailings(), isSent);
    } catch (error) {
      const what = `${action === 'move' ? 'перемещения' : 'удаления'} (${action})`;
      const text = `Ошибка ${what} файла "${name}":\n\n${messageOf(error)}`;
      this.fail(mailing.id, `Ошибка ${what} обработанного файла`, text);
      if (!this.keepFromMailing(file, text)) return;
    }
    this.end(file);
  }

  /** False when that cannot be stored: then the file stays under way, and the next pass finishes it. */
  private keepFromMailing(file: MailingUnderWay, reason: string): boolean {
    const { path, mailing } = file;
    const refusal = dataBase.registerUndeletedMailingFile(path, reason, mailing, file);
    if (refusal) this.fail(mailing.id, refusal.title ?? '', refusal.text ?? '');
    return !refusal;
  }

  private end({ path, messageId }: MailingUnderWay): void {
    dataBase.endMailing(path);
    this.memory.outcomes.delete(messageId);
  }

  /** Files whose mailing a killed process has left. */
  private async finishInterrupted(): Promise<void> {
    for (const file of dataBase.getMailingsUnderWay().filter(({ path }) => dirname(path) === this.folder))
      await this.attempt(file.mailing.id, async () => {
        const hasArrived = file.isSent || this.memory.outcomes.get(file.messageId);
        if (hasArrived === false || !(await isStillThere(file))) return this.end(file);
        if (hasArrived) return this.finishSent(file);
        return this.leaveUncertain(file);
      });
  }
}
