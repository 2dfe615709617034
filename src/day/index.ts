export { currentDate, currentEntry, diaryLoadError, diaryLoadErrorMsg } from './state';
export { changeDay } from './change-day';
export { readDayAhead } from './read-day';
export { loadEntry, nextDay, openDay, readFirstDay, prevDay, resetDiaryState } from './load';
export { keepDiaryDate, returnToToday } from './today';
export {
  addDiaryItem,
  addDiaryItems,
  addQuickCalories,
  clearMealItems,
  copyDiaryItems,
  copyMealItems,
  copyMealToDate,
  moveMealItems,
  removeDiaryItem,
  removeDiaryItems,
  removeSplitChild,
  splitRecipeItem,
  updateDiaryItem,
  updateSplitChild,
  type Eaten,
} from './entries';
export { addMealsAndWater } from './meals-and-water';
export { foodOfEntry } from './food-of-entry';
export {
  addToDiaryNote,
  addWaterLog,
  changeWaterLog,
  removeWaterLog,
  saveBodyStats,
  saveDiaryNote,
} from './journal';
export { completedDates, setDayCompletion, setMealCompletion } from './completion';
export {
  activityLoadError,
  activitySummary,
  addActivity,
  dayActivity,
  deleteActivity,
  loadActivity,
  resetActivityState,
  updateActivity,
} from './activity';
export { dayExpenditure, loadExpenditure } from './expenditure';
export { calorieGoalOf, energyEarnedOn } from './calorie-goal';
export { dayDigests, readDigests } from './digests';
export { onDaySaved } from './saved';
export { getActivityHabits, latestWeight } from './habits';
export {
  clearFoodEditorState,
  clearMealEditorState,
  editorState,
  passToNextScreen,
  takeFromLastScreen,
  type EditorHandover,
} from './handover';
export { installDay } from './install';
