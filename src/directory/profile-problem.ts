/*
 * Describes one complaint about an outlet's map profile as a field, a code and a message;
 * `problem` builds one, and `Problems` takes any iterable, so a generator can yield them one by
 * one.
 */
import type { MapProfile } from './map-profile.ts';

type ProblemCode =
  | 'WAREHOUSE'
  | 'UNKNOWN'
  | 'REQUIRED'
  | 'TOO_MANY'
  | 'TOO_LONG'
  | 'DUPLICATE'
  | 'NOT_IN_GROUP'
  | 'SAME_GROUP'
  | 'NOT_EDUCATION'
  | 'INVALID'
  | 'PARENT_MISMATCH'
  | 'HALF_POINT'
  | 'OUT_OF_RANGE'
  | 'OUTSIDE_INDONESIA';

export interface ProfileFieldError {
  /** The point as a whole is "location". */
  field: keyof MapProfile | 'location';
  code: ProblemCode;
  message: string;
}

export type Problems = Iterable<ProfileFieldError>;

export const problem = (field: ProfileFieldError['field'], code: ProblemCode, message: string): ProfileFieldError => ({
  field,
  code,
  message,
});
