/*
 * Runs a small IMAP server inside the test process and keeps its state in memory. `converse` cuts
 * the bytes of a socket into commands and literals, `answer` carries out one command and returns
 * the end of its tagged response, and `show` gives out the UIDs. Letters, folders and counters are
 * shared by all connections, while the selected folder and the UTF-8 mode belong to one
 * connection. Tests reach the same state through `add`, `placesOf` and the public fields, so they
 * can compare it with what a client did.
 */
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import type { MailServer } from '../connection/MailServer';
import { decodeFolderPath, encodeFolderPath } from '../imap/folderPath';
import { messageIdOf } from '../mime/messageId';

/**
 * One object stands for the letter in all folders, so a flag set in one folder shows in the others
 * too. Only the UID differs between folders.
 */
interface Letter {
  readonly content: Buffer;
  readonly flags: Set<string>;
  /** The UID of the letter in each folder that shows it. */
  readonly uids: Map<string, number>;
}

/** Properties of the service. Tests may change them while it runs. */
interface Habits {
  /** Supports folder names in UTF-8 (UTF8=ACCEPT). */
  utf8?: boolean;
  /** Returns the response to a command that is rejected, such as "NO [UNAVAILABLE] later"; "END" closes the connection. */
  refuse?: (command: string) => string | undefined;
  /** The server rejects the login if more connections are open. */
  mostSessions?: number;
  /** The server returns no body for letters with this text. */
  bodiless?: string;
}

const ALL = '[Mail]/Вся почта';
const TRASH = '[Mail]/Корзина';
/**
 * The value is the attribute that LIST puts in parentheses; an ordinary folder has none. LIST
 * returns the folders in this order.
 */
const FOLDERS: Readonly<Record<string, string>> = {
  INBOX: '',
  'R&D': '',
  Договоры: '',
  '[Mail]': '\\Noselect',
  [ALL]: '\\All',
  [TRASH]: '\\Trash',
  '[Mail]/Отправленные': '\\Sent',
  '[Mail]/Черновики': '\\Drafts',
};

/**
 * A mail service with labels: it stores each letter once and shows it in the folder of each label and in that of all mail. Moving
 * a letter to the trash removes it from all other folders.
 */
export class LabelService {
  readonly letters = new Set<Letter>();
  /**
   * A copy for each service, so CREATE in one test does not change `FOLDERS` for the next.
   */
  readonly folders = new Map(Object.entries(FOLDERS));
  /**
   * Commands without their tags, in order of arrival, including those that `refuse` rejects. The
   * bytes of literals are not in it, only their sizes, such as "{6}".
   */
  readonly heard: string[] = [];
  sessions = 0;
  /**
   * Counts attempts: a login rejected for too many sessions is included, one rejected by `refuse`
   * is not.
   */
  logins = 0;
  mostAtOnce = 0;
  private readonly sockets = new Set<Socket>();
  /**
   * One counter serves all folders, so a UID is never given out twice, and UIDNEXT is the same for
   * each folder.
   */
  private lastUid = 0;
  private server!: Server;

  private constructor(readonly habits: Habits) {}

  static async start(habits: Habits = {}): Promise<LabelService> {
    const service = new LabelService(habits);
    service.server = createServer((socket) => service.converse(socket));
    // Port 0 lets the system choose a free port. `login` can read that port only once the server
    // listens.
    await new Promise<void>((resolve) => service.server.listen(0, '127.0.0.1', resolve));
    return service;
  }

  get login(): MailServer {
    return {
      ...{ hostname: 'localhost', port: (this.server.address() as AddressInfo).port },
      ...{ username: 'anna@x', password: 'secret', connectionType: 'ConnectionTypeClear' },
      ...{ checkCertificateEnabled: true, strictZode: false, trustedRoots: [] },
    };
  }

  stop(): void {
    // `close` only stops new connections and leaves open ones alone, so the sockets have to be
    // destroyed as well.
    this.sockets.forEach((socket) => socket.destroy());
    this.server.close();
  }

  /** Adds a letter with these labels. Without any, it is only in the folder of all mail. */
  add(content: string | Buffer, ...labels: string[]): Letter {
    const letter = {
      content: Buffer.from(content),
      flags: new Set<string>(),
      uids: new Map<string, number>(),
    };
    this.letters.add(letter);
    for (const label of labels) this.show(letter, label);
    // The labels come first, so the first letter added with INBOX gets UID 1 there and UID 2 in
    // the folder of all mail.
    if (!labels.includes(TRASH)) this.show(letter, ALL);
    return letter;
  }

  /** Returns, for each letter with this text, the folders that show it. */
  placesOf(text: string): string[][] {
    return [...this.letters]
      .filter(({ content }) => content.includes(text))
      .map(({ uids }) => [...uids.keys()].sort());
  }

  /**
   * Returns the UID of the letter in this folder. If the folder already shows it, the UID stays
   * the same, except in the trash: clearing the map first means that it gets a new one even there.
   */
  private show({ uids }: Letter, folder: string): number {
    if (folder === TRASH) uids.clear();
    if (!uids.has(folder)) uids.set(folder, ++this.lastUid);
    return uids.get(folder)!;
  }

  private in(folder: string): [number, Letter][] {
    return [...this.letters]
      .flatMap((letter): [number, Letter][] => {
        const uid = letter.uids.get(folder);
        // UIDs start at 1, so a missing one is the only falsy value here.
        return uid ? [[uid, letter]] : [];
      })
      .sort(([a], [b]) => a - b);
  }

  private converse(socket: Socket): void {
    this.sockets.add(socket);
    this.mostAtOnce = Math.max(this.mostAtOnce, ++this.sessions);
    // Without a listener for errors, a connection reset by the client would end the test process.
    // "close" also follows an error, so the session is counted down in one place.
    socket.on('error', () => {}).on('close', () => this.sockets.delete(socket) && this.sessions--);
    const say = (text: string) => socket.write(`${text}\r\n`);
    const state = { folder: '', utf8: false };
    // Kept as bytes, because literals are measured in bytes and a piece may end in the middle of a
    // UTF-8 character. Text is decoded only when its line is complete.
    let rest: Buffer = Buffer.alloc(0);
    let command = '';
    const literals: Buffer[] = [];
    socket.on('data', (piece) => {
      rest = Buffer.concat([rest, piece as Buffer]);
      for (;;) {
        // The command so far ends with the size of a literal, such as "a1 LOGIN {6}", so the next
        // 6 bytes are data, even if they contain line breaks. If fewer have arrived, `rest` and
        // `command` keep their state for the next piece.
        const announced = /\{(\d+)\}$/.exec(command);
        if (announced) {
          const size = Number(announced[1]);
          if (rest.length < size) return;
          literals.push(rest.subarray(0, size));
          rest = rest.subarray(size);
          // The space hides the size from the pattern above. Otherwise, if the rest of the line
          // came in a later piece, the same literal would be taken twice.
          command += ' ';
        }
        const end = rest.indexOf('\r\n');
        if (end < 0) return;
        command += rest.toString('utf8', 0, end);
        rest = rest.subarray(end + 2);
        // The command is not complete yet. The client waits for this line before it sends the
        // literal, and the loop then continues with the same command.
        if (/\{\d+\}$/.test(command)) {
          say('+ go on');
          continue;
        }
        const [tag = '', ...words] = command.split(' ');
        command = '';
        const line = words.join(' ');
        this.heard.push(line);
        const refusal = this.habits.refuse?.(line);
        if (refusal === 'END') return void socket.destroy();
        // `answer` sends its untagged lines while this argument is evaluated, so they go out
        // before the tagged one. A refusal skips `answer`, and the command has no effect. `splice`
        // empties the list for the next command.
        say(`${tag} ${refusal ?? this.answer(line, state, say, literals.splice(0))}`);
        if (line === 'LOGOUT') socket.end();
      }
    });
    say('* OK ready');
  }

  private answer(
    line: string,
    state: { folder: string; utf8: boolean },
    say: (text: string) => void,
    literals: readonly Buffer[],
  ): string {
    // "UID FETCH 5 (FLAGS)" gives "UID ", "FETCH" and "5 (FLAGS)", and the switch below sees "UID
    // FETCH".
    const [, uidOr = '', verb = '', rest = ''] = /^(UID )?(\S+) ?(.*)$/.exec(line)!;
    // Takes quoted strings and bare words and drops parentheses: `5 +FLAGS (\Seen)` gives "5",
    // "+FLAGS" and "\Seen". An empty quoted string counts as a name, so the pattern of `LIST ""
    // "*"` is at index 1.
    const names = [...rest.matchAll(/"((?:[^"\\]|\\.)*)"|([^\s"()]+)/g)].map(
      (found) => found[1] ?? found[2]!,
    );
    const named = (name = '') => (state.utf8 ? name : decodeFolderPath(name));
    // Such services list a bare "&" unencoded, and accept the folder only by that name.
    const written = (name: string) => (state.utf8 || name === 'R&D' ? name : encodeFolderPath(name));
    switch (`${uidOr}${verb}`) {
      case 'CAPABILITY':
        say(
          `* CAPABILITY IMAP4rev1 UIDPLUS MOVE SPECIAL-USE LIST-STATUS${this.habits.utf8 ? ' ENABLE UTF8=ACCEPT' : ''}`,
        );
        break;
      case 'LOGIN':
        this.logins++;
        // The session that logs in is already counted. With `mostSessions` 2, a third connection
        // is rejected while two others are open.
        if (this.sessions > (this.habits.mostSessions ?? Infinity))
          return 'NO [ALERT] Too many simultaneous connections. (Failure)';
        break;
      case 'ENABLE':
        state.utf8 = rest.includes('UTF8=ACCEPT');
        if (state.utf8) say('* ENABLED UTF8=ACCEPT');
        break;
      case 'LIST':
        // A pattern with a wildcard lists all folders, whatever else it contains. Any other
        // pattern must be the exact name.
        for (const [name, use] of this.folders)
          if (/[*%]/.test(names[1] ?? '') || named(names[1]) === name)
            say(`* LIST (${use}) "/" "${written(name)}"`);
        break;
      case 'CREATE':
        this.folders.set(named(names[0]), '');
        break;
      case 'SELECT':
        if (!this.folders.has(named(names[0]))) return 'NO [NONEXISTENT] Unknown Mailbox';
        state.folder = named(names[0]);
        say(`* ${this.in(state.folder).length} EXISTS`);
        // UIDVALIDITY is 1 for all folders and has to agree with the 1 in APPENDUID and COPYUID
        // below.
        say(`* OK [UIDVALIDITY 1] ok\r\n* OK [UIDNEXT ${this.lastUid + 1}] ok`);
        break;
      case 'APPEND': {
        const folder = named(names[0]);
        if (!this.folders.has(folder)) return 'NO [TRYCREATE] Unknown Mailbox';
        const letter = this.add(literals[0]!, folder);
        for (const flag of rest.match(/\\\w+/g) ?? []) letter.flags.add(flag);
        return `OK [APPENDUID 1 ${letter.uids.get(folder)}] done`;
      }
      case 'UID SEARCH':
        say(`* SEARCH ${this.search(state.folder, rest).join(' ')}`);
        break;
      case 'UID FETCH':
        this.chosen(state.folder, names[0]!).forEach(([uid, letter]) => say(this.shown(uid, letter, rest)));
        break;
      case 'UID STORE':
        for (const [uid, letter] of this.chosen(state.folder, names[0]!)) {
          for (const flag of rest.match(/[\\$]\w+/g) ?? [])
            if (names[1]!.startsWith('-')) letter.flags.delete(flag);
            else letter.flags.add(flag);
          say(this.shown(uid, letter, 'FLAGS'));
        }
        break;
      case 'UID COPY':
      case 'UID MOVE': {
        const target = named(names[1]);
        if (!this.folders.has(target)) return 'NO [TRYCREATE] Unknown Mailbox';
        // The list is complete before any letter moves, so removing UIDs in the loop does not
        // disturb the choice.
        const moved = this.chosen(state.folder, names[0]!);
        const arrived = moved.map(([, letter]) => {
          // A letter moved out of the folder of all mail stays there and only gains a label.
          if (verb === 'MOVE' && state.folder !== ALL) letter.uids.delete(state.folder);
          return this.show(letter, target);
        });
        if (arrived.length === 0) break;
        // Both lists have the same order, so each old UID pairs with its new one. If the only
        // letter has UID 1 in INBOX and 2 in all mail, moving it to another label gives "COPYUID 1
        // 1 3".
        return `OK [COPYUID 1 ${moved.map(([uid]) => uid).join()} ${arrived.join()}] done`;
      }
      case 'UID EXPUNGE':
        for (const [, letter] of this.chosen(state.folder, names[0]!)) {
          letter.uids.delete(state.folder);
          // The flags belong to all folders, so without this the letter would still be marked as
          // deleted in those that keep it.
          letter.flags.delete('\\Deleted');
          if (letter.uids.size === 0) this.letters.delete(letter);
        }
        break;
    }
    // Commands without a case, such as NOOP and LOGOUT, succeed here without any data.
    return 'OK done';
  }

  /**
   * Resolves a set such as "3,7:*" to the letters of the folder: "3" becomes the range 3 to 3, and
   * "*" a number above any UID in use. The result is in order of UID, and unknown UIDs are left
   * out.
   */
  private chosen(folder: string, set: string): [number, Letter][] {
    const ranges = set
      .split(',')
      .map((range) => range.split(':').map((end) => Number(end.replace('*', '1e9'))));
    return this.in(folder).filter(([uid]) =>
      ranges.some(([first = 0, last = first]) => uid >= first && uid <= last),
    );
  }

  /**
   * The three conditions are alternatives, and one is enough. "LARGER 99" finds letters of exactly
   * 100 bytes. A query with none of the three, such as "ALL", finds nothing.
   */
  private search(folder: string, query: string): number[] {
    const ids = [...query.matchAll(/MESSAGE-ID "?([^\s")]+)/gi)].map(([, id]) => id!);
    const sizes = [...query.matchAll(/LARGER (\d+)/g)].map(([, size]) => Number(size) + 1);
    return this.in(folder)
      .filter(
        ([, { content, flags }]) =>
          ids.some((id) => messageIdOf(content).includes(id)) ||
          sizes.includes(content.length) ||
          (query.includes('DELETED') && flags.has('\\Deleted')),
      )
      .map(([uid]) => uid);
  }

  private shown(uid: number, { content, flags }: Letter, asked: string): string {
    const items = [`UID ${uid}`, `FLAGS (${[...flags].join(' ')})`];
    if (asked.includes('RFC822.SIZE')) items.push(`RFC822.SIZE ${content.length}`);
    const text = content.toString('latin1');
    if (/HEADER/i.test(asked)) {
      // The size covers the header line and the two line breaks after it: "Message-ID: <a@b>" has
      // 17 characters, so {21} is announced. A letter without the header gives {4}.
      const id = `${/^message-id:.*$/im.exec(text)?.[0] ?? ''}\r\n\r\n`;
      items.push(`BODY[HEADER.FIELDS (MESSAGE-ID)] {${id.length}}\r\n${id}`);
    }
    if (asked.includes('BODY.PEEK[]')) {
      const isBodiless = this.habits.bodiless && text.includes(this.habits.bodiless);
      items.push(isBodiless ? 'BODY[] NIL' : `BODY[] {${content.length}}\r\n${content.toString()}`);
    }
    return `* ${this.in('').length + 1} FETCH (${items.join(' ')})`;
  }
}
