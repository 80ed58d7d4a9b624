/**
 * Joins the pages of this app in one browser: answers what sends a message to all others. Firefox refuses this to a page that may
 * store nothing. Such a page sends and hears nothing.
 */
export function joinChannel<Message>(name: string, hear: (message: Message) => void): (message: Message) => void {
  try {
    const channel = new BroadcastChannel(name);
    channel.addEventListener('message', ({ data }: MessageEvent<Message>) => hear(data));
    return (message) => channel.postMessage(message); // oxlint-disable-line unicorn/require-post-message-target-origin -- a channel has none
  } catch (error) {
    console.warn('channel', error);
    return () => {};
  }
}
