/** Simulates the files of File Encryption and File Integrity in an ordinary browser, which cannot access real ones. */
import type { FileLocker } from '../../../dev/backend/world.ts';
import { delay } from '../app/clock.ts';
import type { FakeBridge } from './fakeBridge.ts';

const FOLDER = '/home/ana/Documents';
const STEPS = 20;
const STEP_MS = 150;

export const simulatedLocker: FileLocker = {
  inspect: async (path) => ({
    name: path.split('/').at(-1) ?? '',
    size: 2_400_000,
    age: path.endsWith('.age'),
    pdf: path.endsWith('.pdf'),
    pdfLocked: false,
  }),
  async work({ mode, path }, signal, onProgress) {
    for (let step = 0; step < STEPS; step++) {
      onProgress(step / STEPS);
      await delay(STEP_MS);
      signal.throwIfAborted();
    }
    return mode === 'decrypt' ? path.replace(/\.age$/, '') : `${path}.${mode === 'encrypt' ? 'age' : 'locked.pdf'}`;
  },
};

export function answerForFiles({ host, push }: FakeBridge): void {
  const ask = (action: string, sent: object) => globalThis.simulation.answer({ action, ...sent });
  host('tools-file-crypto-inspect', (path) => ask('file_crypto_inspect', { path }));
  host('tools-file-crypto-start', (work) => ask('file_crypto_start', work));
  host('tools-file-crypto-progress', (jobId) => ask('file_crypto_progress', { jobId }));
  host('tools-file-crypto-cancel', (jobId) => ask('file_crypto_cancel', { jobId }));
  host('tools-images-to-pdf', async ({ name }) => {
    await delay(STEPS * STEP_MS);
    return { ok: true, path: `${FOLDER}/${name}.pdf` };
  });
  host('tools-discard-temp', () => true);
  host('tools-pick-folder', () => '/home/ana/Desktop');
  host('tools-pick-files', ({ multiple, filters = [] } = {}) => {
    const [ending = 'txt'] = filters.flatMap(({ extensions }) => extensions);
    return (multiple ? ['garden', 'house', 'cat', 'dog'] : ['letter']).map((name) => `${FOLDER}/${name}.${ending}`);
  });
  host('tools-open-file', () => '');
  host('tools-show-in-folder', () => true);

  host('tools-hash-file', async ({ jobId }) => {
    for (let step = 0; step < STEPS; step++) {
      push('tools-hash-progress', { jobId, progress: step / STEPS });
      await delay(STEP_MS);
    }
    const lengths = { 'SHA-256': 64, 'SHA-512': 128, 'SHA-1': 40, MD5: 32 };
    const fingerprints = Object.entries(lengths).map(([name, length]) => ({
      name,
      weak: length < 64,
      hex: 'c0ffee42'.repeat(length / 8),
    }));
    return { ok: true, size: 734_003_200, fingerprints };
  });
  host('tools-hash-cancel', () => true);
}
