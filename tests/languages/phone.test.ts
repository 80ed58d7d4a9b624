import { testEveryLanguage } from './language-tests';

testEveryLanguage(360);
