import { expect, test } from 'vitest';
import { createEmulator, REPEATED } from './emulator.ts';

test.each(REPEATED)('endless repetitions are left out (%s)', async (command) => {
  const emulator = createEmulator();
  const after = async (output: string) => {
    await new Promise<void>((written) => emulator.write(output, written));
    const { active } = emulator.buffer;
    return [active.getLine(active.baseY)?.translateToString(true), active.cursorX];
  };
  expect(await after(`text\x1b[1001${command}`)).toEqual(['text', 4]);
  expect(await after(`\rtext\x1b[3${command}`)).not.toEqual(['text', 4]);
});
