/** Calls back with all that comes under a name; gives what ends it. */
export function hear<Message>(name: string, listener: (message: Message) => void): () => void {
  window.quorvex.getFromMain(name, (message) => listener(message as Message));
  return () => window.quorvex.removeAllListeners(name);
}
