import { useNavigator } from 'kovani_mobile_ui';
import { type ChangeEvent, useCallback, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { AppError, errorMessageText } from '../core/errors.ts';
import { draftQuestion } from './draft-question.tsx';
import { Draft, useDraft } from './drafts.ts';
import { useFeedback } from './feedback.tsx';
import { useAction } from './use-action.ts';

/** What is wrong with the fields, by their names; "units.2.factor" stands in a list. */
type Problems = Readonly<Record<string, string | undefined>>;

type FieldName<Values, Value> = {
  [Name in keyof Values]: Values[Name] extends Value ? Name : never;
}[keyof Values] &
  string;

interface FormOptions<Values> {
  /** Finds everything that is wrong at once, before anything is sent. */
  check?: (values: Values) => Problems;
  savedText?: string;
  /** The name under which a form that is long to fill in outlives a lost page. */
  draft?: string;
  /**
   * What it is about, in a few words, where it can be opened for something. Whoever opens it for something else than was
   * begun in it is asked whether to go on.
   */
  about?: (values: Values) => string;
  /** Asks so whatever it is opened for: the next customer may stand there by now. */
  alwaysAsks?: boolean;
  /** Fields that it leaves out then, such as a PIN. */
  secrets?: readonly (keyof Values & string)[];
}

/** What the frame around the fields needs. */
export interface FormFrame {
  ref: (frame: HTMLElement | null) => void;
  busy: boolean;
  isChanged: boolean;
  submit: () => Promise<unknown>;
}

/**
 * What somebody fills in, and what becomes of it. A refusal that names a field is shown there, and the user is taken to
 * it; any other goes to the feedback bar. What nobody touched stays as it is known, also when that changes meanwhile.
 */
export function useForm<Values extends object>(
  known: Values,
  save: (values: Values) => unknown,
  { check, savedText, draft: draftName, about, alwaysAsks = false, secrets = [] }: FormOptions<Values> = {},
) {
  const [draft] = useState(
    () => new Draft<Partial<Values>>(draftName, {}, (changes) => withoutFields(changes, secrets)),
  );
  const { showDialog } = useNavigator();
  const changes = useDraft(draft, undefined, async (left) => {
    const [wanted, begun] = [known, { ...known, ...left }].map((values) => about?.(values) ?? '');
    const goesOn = !alwaysAsks && (wanted === '' || wanted === begun);
    return goesOn || (await showDialog<boolean>(draftQuestion(begun))) !== false;
  });
  const [problems, setProblems] = useState<Problems>({});
  const values = { ...known, ...changes };
  /** What is filled in at this moment, for a scanner and others that change the form while they cover it. */
  const current = (): Values => ({ ...known, ...draft.current() });

  const frame = useRef<HTMLElement>(null);
  const ref = useCallback((element: HTMLElement | null) => {
    frame.current = element;
  }, []);
  /** Marks the fields that are wrong and goes to the first; false when there is none. */
  const show = (found: Problems): boolean => {
    flushSync(() => setProblems(found));
    const isScanned = frame.current?.querySelector('[data-scanned="true"]') != null;
    if (!isScanned && Object.values(found).every((problem) => problem === undefined)) return false;
    const wrong = frame.current?.querySelector<HTMLElement>('[aria-invalid="true"]');
    wrong?.focus({ preventScroll: true });
    // The button may stand far below what keeps it from working.
    wrong?.scrollIntoView({ block: 'center' });
    return Boolean(wrong);
  };

  const { showMessage } = useFeedback();
  const action = useAction(async (work: (values: Values) => unknown): Promise<boolean> => {
    if (show(check?.(values) ?? {})) return false;
    try {
      await work(values);
    } catch (error) {
      if (error instanceof AppError && error.field && show({ [error.field]: errorMessageText(error) })) return false;
      throw error;
    }
    if (savedText) showMessage(savedText);
    return true;
  });
  /** Saves, or does something else with what was filled in. Tells whether that went well. */
  const submit = async (work = save): Promise<boolean> => (await action.run(work)) === true;

  /** What was wrong with these fields, or with any, doesn't hold any more. */
  const unmark = (names?: readonly string[]) =>
    setProblems((now) => {
      const others = Object.entries(now).filter(([name]) => !names?.includes(name.split('.')[0] as string));
      return names ? Object.fromEntries(others) : {};
    });
  const change = (part: Partial<Values>) => {
    // What it was opened for belongs to what was begun.
    draft.change((earlier) => ({ ...(about && known), ...earlier, ...part }));
    unmark(Object.keys(part));
  };
  /** Takes back what was filled in: the fields are again as they are known. */
  const forget = (names: readonly (keyof Values & string)[]) => {
    draft.change((earlier) => withoutFields(earlier, names));
    unmark(names);
  };
  /** Marks a field of any kind, or shows its hint. */
  const mark = (name: string, hint?: string) => ({
    error: problems[name] !== undefined,
    helperText: problems[name] ?? hint,
  });
  /** What a text field needs to belong to the form. */
  const field = (name: FieldName<Values, string>, hint?: string) => ({
    value: values[name] as string,
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      change({ [name]: event.target.value } as Partial<Values>),
    ...mark(name, hint),
  });
  /** What a field needs that gives its value itself, such as `SelectField`. */
  const choice = <Name extends keyof Values & string>(name: Name) => ({
    value: values[name],
    onChange: (value: Values[Name]) => change({ [name]: value } as unknown as Partial<Values>),
    ...mark(name),
  });
  /** What a switch needs, or a box to tick. */
  const toggle = (name: FieldName<Values, boolean>) => ({
    checked: values[name] as boolean,
    onChange: (isOn: boolean) => change({ [name]: isOn } as Partial<Values>),
  });

  const isChanged = Object.keys(changes).length > 0;
  const problemCount = Object.values(problems).filter((problem) => problem !== undefined).length;
  const { busy } = action;
  return {
    ref,
    busy,
    submit,
    values,
    current,
    isChanged,
    problemCount,
    change,
    forget,
    unmark,
    field,
    choice,
    toggle,
    mark,
  };
}

const withoutFields = <Values extends object>(values: Values, names: readonly string[]): Values =>
  Object.fromEntries(Object.entries(values).filter(([name]) => !names.includes(name))) as Values;

/** What the parts of a long form get to work with. */
export type Form<Values extends object> = ReturnType<typeof useForm<Values>>;
