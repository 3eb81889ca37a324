import { randomUUID } from 'node:crypto';
import type { JoinCodeAnswer, TokenAnswer } from '../../src/core/server-api/access.ts';
import type { RegisterAnswer } from '../../src/core/server-api/sync.ts';
import type { SendRequest } from '../../src/platform/http.ts';
import { createApi } from '../api.ts';
import type { ServerContext } from '../context.ts';
import { readSettings } from '../settings.ts';
import { database } from './test-database.ts';

type Server = (...request: Parameters<SendRequest>) => Promise<Response>;

/** A server as devices reach it, but without a network: an app in a test can send its requests here. */
export function startServer(environment: Record<string, string> = {}, disk?: ServerContext['disk']): Server {
  const api = createApi({ database, settings: readSettings(environment), disk });
  const connection = { incoming: { socket: { remoteAddress: '127.0.0.1' } } };
  return async (url, { timeoutSeconds, ...request }) => api.request(url, request as RequestInit, connection);
}

export class TestDevice {
  /** The server's id of it, once it has registered. */
  id = '';
  private readonly installKey = randomUUID();

  constructor(
    private readonly server: Server,
    public token = '',
  ) {}

  /** What the server answers. A refusal throws its code. */
  async ask<Answer>(method: string, path: string, body?: object): Promise<Answer> {
    const answer = await this.send(method, path, body);
    const said = JSON.parse(await answer.text());
    if (!answer.ok) throw new Error(said.code);
    return said;
  }

  send(method: string, path: string, body?: object, headers?: Record<string, string>) {
    return this.server(`https://server.test/api/v1/${path}`, {
      method,
      headers: { authorization: `Bearer ${this.token}`, 'x-kovani-install': this.installKey, ...headers },
      body: body instanceof Uint8Array ? body : body && JSON.stringify(body),
      timeoutSeconds: 10,
    });
  }

  async register(deviceCode: string): Promise<RegisterAnswer> {
    const about = { deviceName: 'HP', locationId: null, role: 'POS', appVersion: '1' };
    const answer = await this.ask<RegisterAnswer>('POST', 'sync/register', { deviceCode, ...about });
    this.id = answer.deviceId;
    return answer;
  }

  /** A further device of this one's store, not yet registered. */
  async invite(): Promise<TestDevice> {
    const { code } = await this.ask<JoinCodeAnswer>('POST', 'sync/join-codes', { lasting: false });
    const { token } = await this.ask<TokenAnswer>('POST', 'access/join', { code });
    return new TestDevice(this.server, token);
  }
}

/** The first device of a new store, registered as H1. */
export async function openStore(server: Server): Promise<TestDevice> {
  const device = new TestDevice(server);
  device.token = (await device.ask<TokenAnswer>('POST', 'access/store')).token;
  await device.register('H1');
  return device;
}
