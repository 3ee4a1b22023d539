/** The answers of the simulated assistant, which depend on keywords in the question. */
import type { ZivraEvent } from '../../contract/index.ts';
import type { World } from './world.ts';

/**
 * The text and the proposal are sent as separate events. A capability has to be one of the names
 * in the table of zivra_run_capability, which answers others with 404.
 */
interface Answer {
  text: string;
  proposal?: {
    capability: string;
    arguments: Record<string, unknown>;
    risk: 'low' | 'medium' | 'high';
    title: string;
    confirmation?: 'strong' | 'destructive';
  };
}

/** The first match is used. */
const ANSWERS: [RegExp, (world: World) => Answer][] = [
  [
    /\b(start|run|do|make)\b.*\bfull\b/i,
    () => ({
      text: 'A full scan reads every file on this computer. It takes a while, and you can go on working.',
      proposal: { capability: 'scan.full_start', arguments: {}, risk: 'medium', title: 'Scan the whole computer' },
    }),
  ],
  [
    /\b(start|run|do|make)\b.*\b(scan|check)\b/i,
    () => ({
      text: 'I can start a quick scan. It looks at the places where threats usually hide.',
      proposal: { capability: 'scan.quick_start', arguments: {}, risk: 'low', title: 'Start a quick scan' },
    }),
  ],
  [
    /\b(turn|switch) off\b|\bdisable\b/i,
    () => ({
      text: 'Without this rule, programs that encrypt your files are **no longer stopped**. I advise against it.',
      proposal: {
        capability: 'protection.category_disable',
        arguments: { id: 'ransomware' },
        risk: 'high',
        title: 'Turn off the protection against ransomware',
        confirmation: 'strong',
      },
    }),
  ],
  [/\b(scan|found|threats?|virus(es)?)\b/i, (world) => ({ text: lastScan(world) })],
  [
    /\b(disk|space|storage)\b/i,
    () => ({
      text: `You have **212 GB** left on this computer.

| Disk | Used for | Size | Free |
| --- | --- | ---: | ---: |
| \`nvme0n1p2\` | System | 120 GB | 38 GB |
| \`nvme0n1p3\` | Your files | 380 GB | 174 GB |

Most of your own files lie in *Downloads* (61 GB).`,
    }),
  ],
  [
    /\b(memory|ram|slow)\b/i,
    () => ({
      text: `9.4 GB of 16 GB are in use. These programs take the most:

1. **Web browser** – 3.8 GB in 41 tabs
2. **Mail** – 0.9 GB
3. **Orvex Client** – 0.3 GB

Closing tabs that you no longer need helps at once. To see it for yourself:

\`\`\`sh
ps -eo comm,rss --sort=-rss | head
\`\`\``,
    }),
  ],
  [
    /\b(link|help|guide)\b/i,
    () => ({
      text: `Your company has written down how to [work safely away from the office](https://www.example.com/guide).

> Never give your password to anybody, not even to support.

- [x] The firewall is on
- [ ] A screen lock is set

![A drawing of a lock](https://www.example.com/lock.png)

A page that contains \`<script>\` is nothing to worry about by itself.`,
    }),
  ],
];

/**
 * Given when no pattern matches, as for an empty question. Each suggestion leads to an answer of
 * its own: disk and memory to their texts, the last scan to lastScan, and "Start a scan" to the
 * proposal of a quick scan.
 */
const OTHERWISE: Answer = {
  text: `I can tell you about this computer. Try one of these:

- How much **disk space** is left?
- What is using **memory**?
- What did the last **scan** find?
- **Start a scan**`,
};

/** The events of an answer: what she looks up, the answer itself, and possibly a proposed action. */
export function answerTo(world: World, question: string): ZivraEvent[] {
  // "Start a full scan" fits the patterns for a full scan, a quick scan and scan results; the
  // first wins, so the special ones must stand before the general ones. Only the chosen entry's
  // function is called, so the world is read at the time of the question.
  const { text, proposal } = ANSWERS.find(([words]) => words.test(question))?.[1](world) ?? OTHERWISE;
  return [
    { event: 'lookup', data: { subject: 'computer' } },
    { event: 'message', data: { text } },
    ...(proposal ? [{ event: 'proposal', data: proposal }] : []),
  ];
}

/**
 * A scan in progress takes precedence over earlier results, and an empty history has its own
 * reply.
 */
function lastScan({ running, store }: World): string {
  if (running.pcScan.scan) return 'A scan is running right now. Ask me again when it has ended.';
  // Takes the first entry as the latest, which relies on runs being kept newest first.
  const [last] = store.pcScan.runs;
  if (!last) return 'This computer has never been scanned. Say *start a scan*, and I will.';
  // Findings that are gone no longer count: 3 findings of which 1 is gone give 2, and 3 of 3 give
  // "no threats".
  const found = last.findings.count - last.findings.gone.length;
  const files = last.filesScanned.toLocaleString('en');
  const result = found > 0 ? `found **${found}** things that you should look at in PC Scan` : 'found **no threats**';
  // The first ten characters are the day, provided the stamp begins with year, month and day as
  // localStamp writes them.
  return `The last scan ended on ${last.finishedAt.slice(0, 10)}. It checked ${files} files and ${result}.`;
}
