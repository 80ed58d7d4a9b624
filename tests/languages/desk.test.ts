import { testEveryLanguage } from './language-tests';

testEveryLanguage(1280);
