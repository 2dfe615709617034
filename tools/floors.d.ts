/*
 * Types the two ESLint rules that floors.js exports.
 */
import type { Rule } from 'eslint';

export const floors: Rule.RuleModule;
export const paths: Rule.RuleModule;
