import type { ChildProcess } from 'node:child_process';

/** Ends a process and waits for its exit. */
export async function endProcess(program: ChildProcess): Promise<void> {
  if (program.pid === undefined || program.exitCode !== null || program.signalCode !== null) return;
  const exit = new Promise((resolve) => program.once('exit', resolve));
  program.kill();
  await exit;
}
