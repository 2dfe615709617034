/**
 * One mapping for each kind of record, between what screens hold, what the server sends and takes,
 * and the rows of the phone's database. Pictures keep the address they are stored by.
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
