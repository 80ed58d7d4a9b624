import { createServer, type RequestListener, type Server } from 'node:http';
import type { Socket } from 'node:net';

/** No browser or proxy sends a request before the last one on its line was answered. A little more may be a late end. */
const MOST_AT_ONCE = 4;

/** Node's manual doesn't name it, so it may be gone one day. The last packet of such a line then costs more. */
type Parsed = Socket & { parser?: { onIncoming: () => number } | null };

/**
 * One packet holds a thousand short requests, which would all be answered before anybody else's. So a line with many
 * open ones is cut before they cost anything.
 */
export function withoutPipelines(answer: RequestListener): Server {
  const open = new WeakMap<Socket, number>();
  return createServer((request, response) => {
    const { socket } = request;
    const others = open.get(socket) ?? 0;
    if (others >= MOST_AT_ONCE) {
      // What has arrived with them would still become a thousand requests, each ending in an error.
      const { parser } = socket as Parsed;
      if (parser) parser.onIncoming = () => 0;
      return void socket.destroy();
    }
    open.set(socket, others + 1);
    response.once('close', () => open.set(socket, (open.get(socket) ?? 1) - 1));
    answer(request, response);
  });
}
