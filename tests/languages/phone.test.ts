import { everyLanguageAt } from './rounds';

everyLanguageAt(360);
