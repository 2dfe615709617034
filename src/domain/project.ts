/**
 * Where this project can be found. As long as it has no repository, these are example addresses
 * that nobody can register.
 */
export const projectPages = (repository: string) => {
  const source = repository ? `https://github.com/${repository}` : 'https://source.example.com/';
  return {
    source,
    issues: repository ? `${source}/issues` : 'https://issues.example.com/',
    newIssue: repository ? `${source}/issues/new/choose` : 'https://issues.example.com/new',
    translations: 'https://translate.example.com/',
    donations: 'https://donate.example.com/',
    sponsors: 'https://sponsors.example.com/?metadata_app=zelvora&metadata_from=app',
    maker: 'https://morvane.example.com/',
    foodData: 'https://world.openfoodfacts.org/',
  };
};
