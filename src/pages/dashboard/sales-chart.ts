/*
 * Turns labels and series into a Chart.js chart that may mix lines, filled areas and bars. The
 * caller gives drawChart a canvas and gets back something to destroy; in between, datasetOf
 * translates each series, and colours and font are read from the page's CSS custom properties.
 * They are read while drawing, so a change of theme shows only after the chart is drawn again.
 * Amounts are written by signedAmount in tooltips and by kFormatter on the axis.
 */
import {
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  type ChartDataset,
  Filler,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  type ScriptableContext,
  Tooltip,
} from 'chart.js';
import type { SalesStatisticRow } from '../../services/dashboard/dashboard-rows.ts';
import { kFormatter } from './dashboard.rules.ts';
import { signedAmount } from './signed-amount.pipe.ts';

// Chart.js knows only the parts registered here. A new kind of chart, scale or plugin has to be
// added to this list, or it fails or does nothing when drawn.
Chart.register(
  BarController,
  BarElement,
  CategoryScale,
  Filler,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
);

export interface Series {
  label: string;
  /** Null leaves a gap. */
  values: (number | null)[];
  /** An area is a line filled below. Of bars, the last stands out. */
  kind: 'area' | 'line' | 'bars';
  /** The name of a colour token; the brand's unless given. */
  colour?: string;
}

export interface SalesChart {
  /** A list is a label of several lines. */
  labels: (string | string[])[];
  series: Series[];
}

/**
 * Null stands for what isn't a number, so that the line shows a gap and not a drop to zero:
 * '12.50' gives 12.5, while a missing amount becomes 'null' or 'undefined' as text, then NaN, then
 * null.
 */
export const amountsOf = (rows: readonly SalesStatisticRow[]): (number | null)[] =>
  rows
    .map(({ Net_Amount }) => parseFloat(String(Net_Amount)))
    .map((amount) => (isNaN(amount) ? null : amount));

/** Under this width a label keeps its first line only. */
const ROOM_FOR_TWO_LINES = 560;

const token = (name: string) => getComputedStyle(document.documentElement).getPropertyValue(name).trim();

function datasetOf({
  label,
  values: data,
  kind,
  colour = '--brand',
}: Series): ChartDataset<'line' | 'bar', (number | null)[]> {
  const stroke = token(colour);
  if (kind === 'bars') {
    // Of three bars, the one at index 2 gets the series' own colour and those at 0 and 1 the muted
    // one.
    const backgroundColor = data.map((_, at) => (at === data.length - 1 ? stroke : token('--d5')));
    // Chart.js draws a higher order further back. Lines keep the default of 0 and so lie over the
    // bars.
    return { type: 'bar', label, data, backgroundColor, borderRadius: 6, maxBarThickness: 56, order: 1 };
  }
  const [top, bottom] = [token('--busy'), token('--surface')];
  // A function, because the height is known only once the chart has been laid out, and changes
  // when it is resized.
  const fading = ({ chart: { ctx, height } }: ScriptableContext<'line'>) => {
    const gradient = ctx.createLinearGradient(0, 0, 0, height);
    gradient.addColorStop(0, top);
    gradient.addColorStop(1, bottom);
    return gradient;
  };
  return {
    type: 'line',
    label,
    data,
    borderColor: stroke,
    borderWidth: colour === '--brand' ? 3 : 2,
    fill: kind === 'area',
    backgroundColor: kind === 'area' ? fading : stroke,
    // Unlike a plain tension, it swings below no zero.
    cubicInterpolationMode: 'monotone',
    pointBackgroundColor: stroke,
    pointRadius: 1,
    pointHoverRadius: 5,
    pointHitRadius: 10,
  };
}

/**
 * The defaults belong to Chart.js as a whole, not to this chart, so they have to be set before the
 * chart is made.
 */
export function drawChart(canvas: HTMLCanvasElement, { labels, series }: SalesChart): { destroy(): void } {
  Chart.defaults.font = { family: token('--font'), size: 13 };
  Chart.defaults.color = token('--ink-2');
  const border = { display: false };
  return new Chart(canvas, {
    type: 'line',
    data: { labels, datasets: series.map(datasetOf) },
    options: {
      maintainAspectRatio: false,
      animation: false,
      interaction: { mode: 'index', intersect: false },
      plugins: {
        legend: {
          display: series.length > 1,
          position: 'bottom',
          labels: { usePointStyle: true, pointStyle: 'circle', boxHeight: 8 },
        },
        tooltip: {
          backgroundColor: token('--ink'),
          displayColors: series.length > 1,
          callbacks: {
            // Joins a label of several lines into one: ['Mon', 'Lunch'] reads 'Mon Lunch'. Without
            // a first item the title is blank.
            title: ([first]) => [labels[first?.dataIndex]].flat().join(' '),
            label: ({ dataset, parsed }) => `${dataset.label}: ${signedAmount(parsed.y)}`,
          },
        },
      },
      scales: {
        x: {
          border,
          grid: { display: false },
          offset: series.some(({ kind }) => kind === 'bars'),
          ticks: {
            maxRotation: 0,
            autoSkipPadding: 8,
            // Not an arrow function, as Chart.js hands over the scale as `this`. In a chart 500
            // wide ['Mon', 'Lunch'] shrinks to 'Mon'; from 560 on both lines stay.
            callback(_, at) {
              return this.chart.width < ROOM_FOR_TWO_LINES ? [labels[at]].flat()[0] : labels[at];
            },
          },
        },
        y: {
          border,
          beginAtZero: true,
          grid: { color: token('--line') },
          ticks: { maxTicksLimit: 6, precision: 0, callback: (value) => kFormatter(Number(value)) },
        },
      },
    },
  });
}
