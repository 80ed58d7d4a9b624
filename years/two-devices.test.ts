import { livesAreTrue } from './tested';

livesAreTrue([7, 11, 17]);
