/** An error that the server's owner can fix. Its message is printed without a stack trace. */
export class StartupError extends Error {}

const MESSAGES_BY_CODE: Readonly<Record<string, string>> = {
  ENOSPC: 'The disk is full',
  SQLITE_FULL: 'The disk is full',
  EACCES: 'The data folder can’t be written: it belongs to another user',
  EPERM: 'The data folder can’t be written: it belongs to another user',
  EROFS: 'The data folder can’t be written: its disk is read-only',
  SQLITE_READONLY: 'The database can’t be written: look at the rights of the data folder',
  SQLITE_CANTOPEN: 'The database can’t be opened: look at the rights of the data folder',
};

const LISTEN_SYSCALLS = ['listen', 'getaddrinfo'];

/** Returns an understandable message for an error that prevented the start; null for an unexpected error. */
export function explainStartupError(error: unknown): string | null {
  if (error instanceof StartupError) return error.message;
  const { code = '', message, syscall = '' } = error as NodeJS.ErrnoException;
  if (LISTEN_SYSCALLS.includes(syscall)) {
    return code === 'EACCES'
      ? `This user may not open that port: choose one above 1023 (${message})`
      : `HOST is no address of this machine (${message})`;
  }
  const sentence = MESSAGES_BY_CODE[code] ?? MESSAGES_BY_CODE[code.split('_').slice(0, 2).join('_')];
  return sentence ? `${sentence} (${message})` : null;
}
