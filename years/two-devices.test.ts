import { livesAreTrue } from './tested';

livesAreTrue([7, 8, 11, 17]);
