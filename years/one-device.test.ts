import { testScenarios } from './scenario-tests';

testScenarios([12, 19, 55]);
