import { projectPages } from '@/domain/project';
import { repository } from '../../../../package.json';

/** The project's pages: its source, its issues, its translations and so on. */
export const pages = projectPages(repository);
