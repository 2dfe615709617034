export { services } from '@/app/runtime/services';
