/**
 * Ends this process. Node.js would first wait for every file that is being read. On a network drive that needs the VPN,
 * this can take forever, and the client could not be started again.
 */
export function exit(code: number): never {
  const isReading = process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'));
  if (isReading) process.kill(process.pid, 'SIGKILL');
  process.exit(code);
}
