import { projectPages } from '@/domain/project';
import { repository } from '../../../../package.json';

/** Where help is found, and where it is wanted. */
export const pages = projectPages(repository);
