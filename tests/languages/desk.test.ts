import { everyLanguageAt } from './rounds';

everyLanguageAt(1280);
