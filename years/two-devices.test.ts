import { testScenarios } from './scenario-tests';

testScenarios([7, 8, 11, 17]);
