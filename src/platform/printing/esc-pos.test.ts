import { readEscPos } from '../../../e2e/readers/printer-bytes.ts';
import { canWrite, checkNumberMultiple, encodeDrawerPulse, encodePicture, encodeText } from './esc-pos.ts';

it('writes text that another reader takes, one byte a letter, and lets no command through', async () => {
  const bytes = encodeText([['Crème 5 € ő ب', 'No \x1bp\x00\x19ú\nsalt\x1dV'], ['Two']]);
  const { commands, texts } = await readEscPos(bytes);
  expect(commands).toEqual(['ESC @', 'ESC t', 'GS V', 'GS V']);
  expect(texts.join('').split('\n').filter(Boolean)).toEqual(['Crème 5 \x80 o ?', 'No  p  ú salt V', 'Two']);
});

it.each([
  ['Crème ő 5 € What?', true],
  ['Чай', false],
  ['お茶', false],
  ['Tea 🍵', false],
])('knows whether it can write "%s"', (line, can) => {
  expect(canWrite(line)).toBe(can);
});

it('writes a long picture dot for dot, in bands', async () => {
  const [width, height] = [16, 1032];
  const greyAt = (dot: number) => [255, 0, 127, 128, 255, 30, 200][dot % 7];
  const data = Uint8ClampedArray.from({ length: width * height * 4 }, (_, at) =>
    at % 4 === 3 ? 255 : greyAt(at >> 2),
  );
  const { commands, pictures } = await readEscPos(encodePicture({ width, height, data }));
  expect(commands).toEqual(['ESC @', 'GS v0', 'GS v0', 'GS V']);
  const dots = pictures.flatMap((band) =>
    Array.from({ length: width * band.height }, (_, at) => band.getPixel(at % width, Math.floor(at / width))),
  );
  expect(dots).toEqual(Array.from({ length: width * height }, (_, dot) => (greyAt(dot) < 128 ? 0 : 255)));
});

it('pulses a drawer with the bytes of its code', async () => {
  const bytes = encodeDrawerPulse('{27, 112, 0, 25, 250}');
  expect([...bytes]).toEqual([27, 64, 27, 112, 0, 25, 250]);
  expect((await readEscPos(bytes)).commands).toEqual(['ESC @', 'ESC p']);
});

it('sizes a picture to the nearest multiple of 8', () => {
  expect([496, 499, 500, 501].map(checkNumberMultiple)).toEqual([496, 496, 504, 504]);
});
