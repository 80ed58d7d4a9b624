/**
 * Maps the Russian notice about the unconnected app server to English.
 */
export default {
  'Сервер приложения пока не подключён': 'The app server isn’t connected yet',
};
