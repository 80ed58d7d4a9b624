/** How the server listens to an outside stream. The simulated market answers the same way. */
import { WebSocket } from 'ws';
import { lookupPublicAddress } from './index';

const HANDSHAKE_MS = 15_000;
const FRAME_BYTES = 1024 * 1024;

/** None of these is called before `ConnectSocket` has returned. */
export interface SocketHandlers {
  opened(): void;
  /** A frame, or without one a mere sign of life. */
  received(frame?: Buffer): void;
  closed(reason: string): void;
}

export interface Socket {
  send(text: string): void;
  /** The protocol's own question whether the other end is still there. */
  ping(): void;
  close(): void;
}

export type ConnectSocket = (
  address: string,
  headers: Readonly<Record<string, string>>,
  ears: SocketHandlers,
) => Socket;

export function createSocketConnector(options: WebSocket.ClientOptions): ConnectSocket {
  return (address, headers, ears) => {
    const socket = new WebSocket(address, {
      ...options,
      headers,
      handshakeTimeout: HANDSHAKE_MS,
      maxPayload: FRAME_BYTES,
    });
    let reason = '';
    socket.on('open', ears.opened);
    socket.on('message', (frame: Buffer) => ears.received(frame));
    socket.on('ping', () => ears.received());
    socket.on('pong', () => ears.received());
    socket.on('error', (error: NodeJS.ErrnoException) => (reason = error.code ?? error.message));
    socket.on('close', (code) => ears.closed(reason || `closed with ${code}`));
    const isOpen = () => socket.readyState === WebSocket.OPEN;
    return {
      send: (text) => void (isOpen() && socket.send(text)),
      ping: () => void (isOpen() && socket.ping()),
      close: () => socket.terminate(),
    };
  };
}

export const connectPublicSocket = createSocketConnector({ lookup: lookupPublicAddress } as WebSocket.ClientOptions);
