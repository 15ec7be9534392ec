/** What keeps the program from starting, as its page tells it. */
export interface Trouble {
  readonly title: string;
  readonly reason: string;
  /** The file or folder that it is about. */
  readonly path?: string;
  /** When the program has made the copy that it can go back to: "3 мая 2026 г.". */
  readonly copyOf?: string;
  /** What the user may do besides quitting. He begins anew when there is nothing to set aside. */
  readonly ways: readonly ('retry' | 'setAside' | 'beginAnew' | 'takeCopy')[];
}
