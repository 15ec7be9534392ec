/** The part of the X11 client library that the desktop shell uses. */
declare module 'x11' {
  // Node-style callback, which `promisifyRequest` turns into a promise: `result` counts when
  // `error` is null.
  type Answer<T> = (error: Error | null, result: T) => void;

  export interface XEvent {
    readonly name: string;
    readonly wid: number;
    /**
     * Missing on events that carry no size; `connectX11` then takes the width as 0 and ignores the
     * window.
     */
    readonly width?: number;
    readonly overrideRedirect?: boolean;
  }

  export interface XClient {
    /**
     * The record is read-only but the field is not: `openDesktop` replaces it to drop numbers kept
     * from an earlier connection.
     */
    atoms: Readonly<Record<string, number>>;
    on(event: 'event', listener: (event: XEvent) => void): void;
    on(event: 'error' | 'end', listener: (error?: Error) => void): void;
    off(event: 'event', listener: (event: XEvent) => void): void;
    require(extension: 'xinerama', answer: Answer<{ QueryScreens(answer: Answer<Area[]>): void }>): void;
    terminate(): void;
    ChangeProperty(
      mode: number,
      window: number,
      name: number,
      type: number,
      format: 8 | 32,
      data: number[],
    ): void;
    /**
     * An event mask replaces the one this client set on the window before, so all wanted bits must
     * be given together.
     */
    ChangeWindowAttributes(window: number, values: { overrideRedirect?: boolean; eventMask?: number }): void;
    /**
     * Values left out keep their current setting in the server.
     */
    ConfigureWindow(
      window: number,
      values: { x?: number; y?: number; width?: number; height?: number },
    ): void;
    DeleteProperty(window: number, name: number): void;
    GetGeometry(window: number, answer: Answer<{ width: number; height: number }>): void;
    GetWindowAttributes(window: number, answer: Answer<{ mapState: number }>): void;
    GetImage(
      format: number,
      drawable: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      answer: Answer<{ data: Buffer }>,
    ): void;
    /**
     * Type 0 accepts a property of whatever type. `offset` and `length` count units of four bytes,
     * so the 64 in `readNumbers` allows 256 bytes, or 64 numbers. A property that does not exist
     * gives empty data, not an error.
     */
    GetProperty(
      isDeleted: 0,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      answer: Answer<{ data: Buffer }>,
    ): void;
    /**
     * With false, the server creates an atom that does not exist yet, so the answer is a usable
     * number even for a name nobody has used.
     */
    InternAtom(isOnlyLookedUp: boolean, name: string, answer: Answer<number>): void;
    MapWindow(window: number): void;
    QueryPointer(window: number, answer: Answer<{ rootX: number; rootY: number; keyMask: number }>): void;
    SendClientMessage(destination: number, window: number, type: number, format: 32, data: number[]): void;
    SendEvent(destination: number, propagates: boolean, eventMask: number, event: object): void;
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      answer: Answer<{ destX: number; destY: number }>,
    ): void;
    UnmapWindow(window: number): void;
  }

  export interface Area {
    readonly x: number;
    readonly y: number;
    readonly width: number;
    readonly height: number;
  }

  export interface XDisplay {
    readonly client: XClient;
    readonly screen: readonly {
      readonly root: number;
      readonly pixel_width: number;
      readonly pixel_height: number;
    }[];
  }

  const x11: {
    readonly eventMask: Record<
      'PropertyChange' | 'StructureNotify' | 'SubstructureNotify' | 'SubstructureRedirect',
      number
    >;
    createClient(options: { display: string }, answer: Answer<XDisplay>): XClient;
  };
  export default x11;
}
