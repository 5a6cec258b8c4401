import { enlargeReport } from './page-markup.ts';

it("enlarges each point size of a report's styles once, and nothing in its text", () => {
  expect(
    enlargeReport('<style>a{font:10pt} b{font:110pt}</style><style>i{font:9.5pt}</style>1pt of ale'),
  ).toBe('<style>a{font:17.5pt} b{font:192.5pt}</style><style>i{font:16.625pt}</style>1pt of ale');
});
