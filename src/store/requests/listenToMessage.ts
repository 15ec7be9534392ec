/** Calls `listener` for each message with this name. Returns a function that ends this. */
export function listenToMessage<Message>(name: string, listener: (message: Message) => void): () => void {
  window.quorvex.getFromMain(name, (message) => listener(message as Message));
  return () => window.quorvex.removeAllListeners(name);
}
