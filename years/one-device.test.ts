import { livesAreTrue } from './tested';

livesAreTrue([12, 19, 55]);
