/** WebSocket connections to data sources. The simulated market provides the same interface. */
import { WebSocket } from 'ws';
import { lookupPublicAddress } from './index';

const HANDSHAKE_MS = 15_000;
const MAX_FRAME_BYTES = 1024 * 1024;

/**
 * The functions that are called when something happens on a WebSocket connection. None is called before `ConnectSocket`
 * has returned.
 */
export interface SocketHandlers {
  opened(): void;
  /** Called with each received message. Also called without an argument when a ping or pong arrives. */
  received(frame?: Buffer): void;
  closed(reason: string): void;
}

export interface StreamSocket {
  send(text: string): void;
  /** Sends a ping, which the other side answers if it is still connected. */
  ping(): void;
  close(): void;
}

export type ConnectSocket = (
  address: string,
  headers: Readonly<Record<string, string>>,
  handlers: SocketHandlers,
) => StreamSocket;

export function createWebSocketConnector(options: WebSocket.ClientOptions): ConnectSocket {
  return (address, headers, handlers) => {
    const socket = new WebSocket(address, {
      ...options,
      headers,
      handshakeTimeout: HANDSHAKE_MS,
      maxPayload: MAX_FRAME_BYTES,
    });
    let reason = '';
    socket.on('open', handlers.opened);
    socket.on('message', (frame: Buffer) => handlers.received(frame));
    socket.on('ping', () => handlers.received());
    socket.on('pong', () => handlers.received());
    socket.on('error', (error: NodeJS.ErrnoException) => (reason = error.code ?? error.message));
    socket.on('close', (code) => handlers.closed(reason || `closed with ${code}`));
    const isOpen = () => socket.readyState === WebSocket.OPEN;
    return {
      send: (text) => void (isOpen() && socket.send(text)),
      ping: () => void (isOpen() && socket.ping()),
      close: () => socket.terminate(),
    };
  };
}

export const connectPublicSocket = createWebSocketConnector({ lookup: lookupPublicAddress } as WebSocket.ClientOptions);
