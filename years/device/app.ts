/**
 * Starts the app without its styles and screens, and exports functions that do what a user does in it. The simulation
 * bundles this module.
 */
import 'the-app';
export * from './user-actions';
export * from './operation-forms';
export * from './screens';
export * from './diary-copies';
export * from './splits';
export * from './alerts-and-orders';
export * from './category-actions';
export * from './currency-settings';
