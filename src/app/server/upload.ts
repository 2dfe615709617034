import { translate } from '@/i18n';
import { newUuid } from '@/platform/random';
import { apiUrl } from '../runtime';
import { sessionHeaders, ServerError, wordsOf } from './request';

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
};

/**
 * Uploads a form of any size and reports how much of it has been sent, which `fetch` can't do. An
 * answer that isn't JSON counts, too, if its status says that all went well.
 */
export const upload = (path: string, form: FormData, onprogress: (part: number) => void) =>
  new Promise<void>((resolve, reject) => {
    const sending = new XMLHttpRequest();
    sending.open('POST', apiUrl(path));
    sending.withCredentials = true;
    const headers = { ...sessionHeaders('POST'), 'X-Request-ID': newUuid() };
    for (const [name, value] of Object.entries(headers)) sending.setRequestHeader(name, value);
    sending.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      if (lengthComputable) onprogress(loaded / total);
    };
    sending.onerror = () => reject(new ServerError(translate('errors.upload_broke_off')));
    sending.onload = () => {
      const { status, responseText } = sending;
      const isPage = /^text\/html/i.test(sending.getResponseHeader('Content-Type') ?? '');
      // A page that asks people to sign in comes from something before the server, which then
      // hasn't got the form.
      if (isPage && status < 300) return reject(new ServerError(translate('errors.other_answer')));
      const answer = parsed(responseText);
      const reason = wordsOf(answer);
      if (status >= 200 && status < 300 && !reason) resolve();
      else
        reject(
          new ServerError(reason ?? translate('errors.status', { status }), { status, answer }),
        );
    };
    sending.send(form);
  });
