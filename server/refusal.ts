import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { AppError } from '../src/core/errors.ts';

/** Reaches the device with its code and message. */
export class Refusal extends AppError {
  constructor(
    readonly status: ContentfulStatusCode,
    code: string,
    message: string,
  ) {
    super(code, message);
  }
}
