/** Its message is what the person reads where the camera's picture would be. */
export class Trouble extends Error {}
