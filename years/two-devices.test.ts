import { livesAreTrue } from './tested';

livesAreTrue([11, 12, 19, 31]);
