import { foldSearchText } from '@/domain/search';
import { inEnglish, type Lookup } from '@/i18n';
import type { Section } from './section';
import { SECTIONS } from './sections';

export const queryOf = (text: string) => foldSearchText(text).trim();

const namesIn = (section: Section) =>
  section.load
    ? section.names
    : section.groups.flatMap(({ rows }) =>
        rows.flatMap((row) => ('label' in row ? [row.label] : 'names' in row ? row.names : [])),
      );

/**
 * Returns the ids of the sections that match a query in the person's language. If there is none, the
 * English texts are searched.
 */
export function findSections(query: string, $t: Lookup): Set<string> {
  const found = findIn(query, $t);
  return found.size ? found : findIn(query, inEnglish);
}

/** If no section has a matching search word, the names of settings are searched. */
function findIn(query: string, $t: Lookup): Set<string> {
  const idsOf = <Place extends { id: string }>(
    places: readonly Place[],
    test: (place: Place) => boolean,
  ) => new Set(places.filter(test).map(({ id }) => id));
  const holds = (text: string) => foldSearchText(text).includes(query);
  const byWord = idsOf(SECTIONS, ({ words }) => $t(words).split(/,\s+/).some(holds));
  if (byWord.size) return byWord;
  return idsOf(SECTIONS, (section) =>
    namesIn(section).some((name) => holds($t(name, undefined, name))),
  );
}
