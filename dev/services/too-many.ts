import { HOUR, SECOND } from '@/domain/lengths-of-time';

type Refusal = [
  status: number,
  body: object | string,
  times?: number,
  headers?: Record<string, string>,
];

const NGINX = `<html>
<head><title>429 Too Many Requests</title></head>
<body><center><h1>429 Too Many Requests</h1></center><hr><center>nginx</center></body>
</html>`;

/**
 * What the outside services answer if they were asked too often, each in its own way. Hand it to
 * `answer` of `Faults`.
 */
export const TOO_MANY = {
  /** It allows ten searches a minute, and doesn't say how long to wait. */
  openFoodFacts: (): Refusal => [429, NGINX],
  foodDataCentral: (seconds: number): Refusal => [
    429,
    {
      error: {
        code: 'OVER_RATE_LIMIT',
        message: 'You have exceeded your rate limit. Try again later.',
      },
    },
    Infinity,
    { 'X-RateLimit-Limit': '1000', 'X-RateLimit-Remaining': '0', 'Retry-After': String(seconds) },
  ],
  /** Without a key it allows 60 requests an hour. */
  github: (now = Date.now()): Refusal => [
    403,
    { message: 'API rate limit exceeded for 203.0.113.7.' },
    Infinity,
    {
      'X-RateLimit-Limit': '60',
      'X-RateLimit-Remaining': '0',
      'X-RateLimit-Reset': String(Math.floor((now + HOUR) / SECOND)),
    },
  ],
  google: (): Refusal => [
    403,
    {
      error: {
        code: 403,
        message: 'Quota exceeded for quota metric "Requests" of service "health.googleapis.com".',
        status: 'PERMISSION_DENIED',
        details: [{ reason: 'RATE_LIMIT_EXCEEDED' }],
      },
    },
  ],
};
