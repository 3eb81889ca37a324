import type { TestStore } from './test-store.ts';

interface Asked {
  /** The last part of its path. */
  what: string;
  query: Record<string, string>;
  json: Record<string, unknown>;
}

/** What the server says to each question: a text is the code of a refusal, and without an answer nobody is there. */
export type Answers = Record<string, (asked: Asked) => object | string | undefined>;

/** Answers a device's questions, and gives the list of those that it has asked. */
export function answerWith({ server }: TestStore, answers: Answers): Asked[] {
  const asked: Asked[] = [];
  server.answer = async (address, { body }) => {
    const { pathname, searchParams } = new URL(address);
    const question = {
      what: pathname.split('/').at(-1) as string,
      query: Object.fromEntries(searchParams),
      json: JSON.parse(String(body ?? '{}')),
    };
    asked.push(question);
    const answer = answers[question.what]?.(question);
    if (answer === undefined) throw new Error('out of reach');
    return typeof answer === 'string' ? Response.json({ code: answer }, { status: 409 }) : Response.json(answer);
  };
  return asked;
}
