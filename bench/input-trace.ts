import type { Page } from '@playwright/test';
import { inputOf } from './terminal.ts';

/** What the browser itself notes of an input event, in milliseconds from the event. */
export interface InputTiming {
  type: string;
  /** The id of the page's frame. */
  frame: string;
  /** How long the page was at work until it had finished the next frame: all script, style, layout and paint. */
  busy: number;
  /** Until that frame is on the screen. */
  shown: number;
}

interface TraceEvent {
  name: string;
  ph: string;
  pid: number;
  tid: number;
  /** Both in microseconds. */
  ts: number;
  dur: number;
  args: {
    data: { type: string; frame: string; timeStamp: number; commitFinishTime: number; duration: number };
  };
}

/** The Event Timing of all pages during `work`, from the trace: what a page may see of it is rounded to 8 ms. */
export async function traceInput(page: Page, work: () => Promise<void>): Promise<InputTiming[]> {
  const session = await inputOf(page);
  const events: TraceEvent[] = [];
  session.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])));
  await session.send('Tracing.start', {
    traceConfig: { includedCategories: ['devtools.timeline', 'toplevel'] },
  });
  await work();
  const complete = new Promise((resolve) => session.once('Tracing.tracingComplete', resolve));
  await session.send('Tracing.end');
  await complete;
  const tasks = events.filter(({ name }) => name === 'ThreadControllerImpl::RunTask');
  return events
    .filter(({ name, ph }) => name === 'EventTiming' && ph === 'b')
    .map((event) => {
      const { type, frame, duration } = event.args.data;
      return { type, frame, busy: busyTime(event, tasks), shown: duration };
    });
}

function busyTime({ pid, tid, ts: from, args: { data } }: TraceEvent, tasks: TraceEvent[]): number {
  const until = from + (data.commitFinishTime - data.timeStamp) * 1000;
  let busy = 0;
  for (const task of tasks) {
    if (task.pid !== pid || task.tid !== tid || !task.dur) continue;
    busy += Math.max(0, Math.min(task.ts + task.dur, until) - Math.max(task.ts, from));
  }
  return busy / 1000;
}

export async function frameOf(page: Page): Promise<string> {
  return (await (await inputOf(page)).send('Page.getFrameTree')).frameTree.frame.id;
}

/**
 * The browser times the first frame after an event, whatever that shows. This counts the events whose first frame
 * had another text in `selector` than was there before; call the result for their number.
 */
export async function countAnswers(
  page: Page,
  type: string,
  selector: string,
): Promise<() => Promise<number>> {
  const counter = await page.evaluateHandle(
    ([type, selector]) => {
      const counter = { answers: 0 };
      const shown = () => document.querySelector(selector)?.textContent;
      const watch = ({ isTrusted }: Event) => {
        if (!isTrusted) return;
        const before = shown();
        // A new observer reports once: after the next frame's layout and before its paint.
        const observer = new ResizeObserver(() => {
          observer.disconnect();
          if (shown() !== before) counter.answers++;
        });
        observer.observe(document.documentElement);
      };
      addEventListener(type, watch, { capture: true });
      return counter;
    },
    [type, selector],
  );
  return () => counter.evaluate(({ answers }) => answers);
}
