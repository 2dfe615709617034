export function buildApart(): string;
