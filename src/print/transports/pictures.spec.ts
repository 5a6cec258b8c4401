import fc from 'fast-check';
import { forPaper, placePage } from '../../platform/printing/html-picture.ts';
import { randomBills } from '../engine/random-paper.fixture.ts';

interface Word {
  text: string;
  node: Node;
  places: DOMRect[];
}

/** Each word on the page, and each amount with its sign, by the places that it takes. */
function wordsOn(page: HTMLElement): Word[] {
  const found: Word[] = [];
  const texts = document.createTreeWalker(page, NodeFilter.SHOW_TEXT);
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const content = node.nodeValue!;
    const parts = [...content.matchAll(/\S+/g), ...content.matchAll(/^[\d.,]+ Rs\.$/g)];
    for (const { 0: text, index } of parts) {
      const range = new Range();
      range.setStart(node, index);
      range.setEnd(node, index + text.length);
      found.push({ text, node, places: Array.from(range.getClientRects()) });
    }
  }
  return found;
}

/** Nearer than a blank is wide. */
const touch = (a: DOMRect, b: DOMRect) =>
  a.left < b.right + 3 && b.left < a.right + 3 && a.top < b.bottom - 1 && b.top < a.bottom - 1;

it('a picture holds every word and amount whole, on any paper and by any template', async () => {
  const isWhole = fc.asyncProperty(randomBills, fc.constantFrom('2', '3'), async (bill, inch) => {
    const html = bill.print({ printStyle: 'HTML', connectiontype: 'NETWORKPRINTING', inch }) as string;
    const { page, shrinkage } = await placePage(forPaper(html), `${Number(inch) * 144}px`);
    const paper = page.getBoundingClientRect();
    const words = wordsOn(page);
    (page.getRootNode() as ShadowRoot).host.remove();
    for (const one of bill.given) {
      const found = words.filter(({ text }) => text === one);
      expect(found, one).not.toEqual([]);
      for (const { node, places } of found) {
        if (one.length <= 20) expect(places, one).toHaveLength(1);
        const others = words.flatMap((word) => (word.node === node ? [] : word.places));
        for (const place of places) {
          expect(place.right, one).toBeLessThan(paper.right + 1);
          expect(place.left, one).toBeGreaterThan(paper.left - 1);
          expect(
            others.filter((other) => touch(place, other)),
            one,
          ).toEqual([]);
        }
      }
    }
    expect(shrinkage).toBeGreaterThan(0.2);
  });
  await fc.assert(isWhole, { numRuns: 300, seed: 1 });
});
