/**
 * Converts each kind of record between three forms: that of the screens, that of the server, and
 * the rows of the phone's database. Pictures have the address under which they are stored.
 */
export * from './activity';
export * from './diary';
export * from './fasts';
export * from './foods';
export * from './meals';
export * from './push';
export * from './push-answer';
export * from './settings';
export * from './wellness';
export * from './workouts';
export { fromJson, jsonValue, toJson } from './json';
