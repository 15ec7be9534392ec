/** Calls `listener` for each message with this name. The returned function removes all listeners for the name. */
export function listenToMessage<Message>(name: string, listener: (message: Message) => void): () => void {
  window.quorvex.getFromMain(name, (message) => listener(message as Message));
  return () => window.quorvex.removeAllListeners(name);
}
