import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { WebSocket } from 'ws';

/** A server in a process of its own, on the loopback address. */
export interface Running {
  port: number;
  pid: number;
  kill(): Promise<void>;
}

/** Resolves when the process has printed `ready`; its further output is thrown away. */
async function started(child: ChildProcess, port: number, ready: string): Promise<Running> {
  const ended = once(child, 'exit');
  const kill = () => void child.kill('SIGKILL');
  process.once('exit', kill);
  await new Promise<void>((resolve, reject) => {
    const look = (output: Buffer) => {
      if (!output.includes(ready)) return;
      child.stdout!.off('data', look).resume();
      resolve();
    };
    child.stdout!.on('data', look);
    ended.then(() => reject(new Error(`${child.spawnargs.join(' ')} did not start.`)), reject);
  });
  return {
    port,
    pid: child.pid!,
    async kill() {
      process.off('exit', kill);
      kill();
      await ended;
    },
  };
}

export async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  await once(server.close(), 'close');
  return port;
}

export async function startRedis(port?: number): Promise<Running> {
  port ??= await freePort();
  const options = ['--port', `${port}`, '--bind', '127.0.0.1', '--save', '', '--appendonly', 'no'];
  return started(spawn('redis-server', options), port, 'Ready to accept');
}

/** `program` takes the relay's settings and prints its line when it has subscribed. */
export async function startRelay(redis: Running, program = 'relay/main.ts'): Promise<Running> {
  const port = await freePort();
  const env = {
    REDIS_HOST: '127.0.0.1',
    REDIS_PORT: `${redis.port}`,
    RELAY_HOST: '127.0.0.1',
    RELAY_PORT: `${port}`,
  };
  const child = spawn(process.execPath, [program], { env, stdio: ['ignore', 'pipe', 'inherit'] });
  return started(child, port, 'Redis client connected');
}

/** A connection that has sent its registration, if it is given one, and knows that the relay has read it. */
export async function connect(port: number, event?: string, data?: object): Promise<WebSocket> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}`);
  await once(socket, 'open');
  if (event) socket.send(JSON.stringify({ event, data }));
  socket.ping();
  await once(socket, 'pong');
  return socket;
}
