/**
 * Opens a channel to the other browser tabs of this app. Returns the function that sends them a message. Firefox
 * refuses the channel to a page that may not store data; such a page neither sends nor receives messages.
 */
export function openBroadcastChannel<Message>(
  channelName: string,
  onMessage: (message: Message) => void,
): (message: Message) => void {
  try {
    const channel = new BroadcastChannel(channelName);
    channel.addEventListener('message', ({ data }: MessageEvent<Message>) => onMessage(data));
    return (message) => channel.postMessage(message); // oxlint-disable-line unicorn/require-post-message-target-origin -- a channel has none
  } catch (error) {
    console.warn('channel', error);
    return () => {};
  }
}
