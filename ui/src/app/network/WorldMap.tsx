/** A world map of 120 dots per row. It starts at 168° west and 76° north, and each row is 2.8° further south. */
const LAND = [
  '000172400fff8000000c01fc020000',
  '0003c2ac07ff000000201fff610000',
  '3c003cbf83fe0000c0037ffffff800',
  '7ffffffac3f80007fcff7ffffffff8',
  'fffffff3c1c0e00efffffffffffff4',
  '7fffff8701c0003dfffffffffffde0',
  '3c3fff03a000002cffffffffff7400',
  '000fffe3e0000219fffffffffc0c00',
  '0007fffbf800053fffffffffff0800',
  '0003fffff000037fffffffffff0000',
  '0003ffffcc0003ffffffffffff0000',
  '0001fffff00000f7df7ffffffc0000',
  '0001ffff0000078b833ffffff10000',
  '0001fffe000007057f3fffffa00000',
  '0001fffe000002217fbfffffa20000',
  '0000fffc000003e00fffffff040000',
  '00007ff8000007f9bfffffff900000',
  '00001f0800000fffef7fffff800000',
  '00000f0000001fffef9fffff000000',
  '0000060800001ffff7f1fffe000000',
  '0000072200001ffff7e0f9e0000000',
  '000003e000001ffffbc0f0f0800000',
  '0000007000003fffff006070800000',
  '0000001000001ffffc006030000000',
  '0000000df0000fffff800000000000',
  '00000003f8000fffff000040400000',
  '00000003fe00001fff000082000000',
  '00000007fe00001ffe00004ee00000',
  '00000007ff80001ffc000026880000',
  '00000007fff0000ff800000003a000',
  '00000007fff0000ff800000c038000',
  '00000003fff0000ff8000000000000',
  '00000001ffe0000ffc800000190000',
  '00000001ffe0000ff98000007d0000',
  '000000007fe0000ff10000007f8000',
  '000000007fc00007f3000003ffc100',
  '00000000ff000007f1000003ffe000',
  '00000000ff000007e0000003ffe000',
  '00000000fe000003c0000003ffe000',
  '00000000fc00000380000001c7e000',
  '00000000f80000000000000003c000',
  '00000000f800000000000000018020',
  '00000001c000000000000000008060',
  '00000000c000000000000000000080',
  '00000001c000000000000000000000',
  '000000018000000000000000000000',
  '000000018000000000000000000000',
  '000000004000000000000000000000',
];
const COLUMNS = 120;

const hasLand = (row: string, column: number): boolean =>
  ((Number.parseInt(row[column >> 2] ?? '0', 16) >> (3 - (column & 3))) & 1) === 1;

// Each dot is a line of length 0, of which only the round ends are visible.
const DOTS = LAND.flatMap((row, y) =>
  Array.from({ length: COLUMNS }, (_, x) => (hasLand(row, x) ? `M${x + 0.5} ${y + 0.5}h0` : '')),
).join('');

/** The decoration behind the power button. */
export const WorldMap = () => (
  <svg className="network-map" viewBox={`0 0 ${COLUMNS} ${LAND.length}`} aria-hidden="true">
    <path d={DOTS} />
  </svg>
);
