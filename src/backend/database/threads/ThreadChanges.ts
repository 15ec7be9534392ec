import { hasRow } from '../statements';
import type { Store } from '../Store';
import { linkMessage, readThreaded, renewThreads, type Threaded } from './changeThreads';
import { SEPARATE_FOLDER_FLAGS } from './findThreads';
import { moveLinks } from './threadLinks';
import { findThread, type PassedLetters } from './threadMessage';
import { countThread, updateLocalCount } from './threadParams';

/** The new place of a moved letter. */
export interface Moved {
  readonly folderId: number;
  readonly isSameAccount: boolean;
}

/**
 * Updates the conversations of many letters. Call `finish` at the end: it updates the counters, and the links to folders and
 * addresses, once for all letters.
 */
export class ThreadChanges {
  private left: Threaded[] = [];
  private stayed: { readonly threadId: number; readonly from: number; readonly to: number }[] = [];
  private joined = new Set<number>();
  private passed: PassedLetters = new Map();

  constructor(private readonly store: Store) {}

  /** Adds a letter to the conversation where it belongs, and returns the id of the conversation. */
  join(msgId: number): number {
    const threadId = findThread(this.store, msgId, this.passed);
    this.joined.add(threadId);
    return threadId;
  }

  /**
   * Runs `move`, which moves a letter to another folder. The letter stays in its conversation unless it is moved to another
   * account, or into or out of Drafts, Trash and Spam, where each letter has a conversation of its own.
   */
  follow(msgId: number, move: () => Moved): void {
    const [letter] = readThreaded(this.store, [msgId]);
    const moved = move();
    if (!letter) return;
    const { threadId, folderId: from } = letter;
    if (moved.isSameAccount && this.isApart(from) === this.isApart(moved.folderId)) {
      this.stayed.push({ threadId, from, to: moved.folderId });
      return;
    }
    linkMessage(this.store, msgId, null);
    this.left.push(letter);
    this.join(msgId);
  }

  finish(): void {
    renewThreads(this.store, this.left);
    for (const threadId of new Set(this.stayed.map((letter) => letter.threadId))) {
      const letters = this.stayed.filter((letter) => letter.threadId === threadId);
      moveLinks(this.store, threadId, letters);
      updateLocalCount(this.store, threadId);
    }
    for (const threadId of this.joined) countThread(this.store, threadId);
    this.left = [];
    this.stayed = [];
    this.joined = new Set();
    this.passed = new Map();
  }

  private isApart(folderId: number): boolean {
    const query = `SELECT 1 FROM Folder WHERE id = ? AND flags & ${SEPARATE_FOLDER_FLAGS} <> 0`;
    return hasRow(this.store, query, folderId);
  }
}
