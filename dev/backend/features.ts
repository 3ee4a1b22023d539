/** The features of the simulated backend, each with a file of its own. `feature.ts` describes what these export. */
export * as accounts from './accounts.ts';
export * as fileEncryption from './fileEncryption.ts';
export * as files from './files.ts';
export * as jobs from './jobs.ts';
export * as notifications from './notifications.ts';
export * as pcScan from './pcScan.ts';
export * as profiles from './profiles.ts';
export * as protectionRules from './protectionRules.ts';
export * as remoteSessions from './remoteSessions.ts';
export * as rules from './rules.ts';
export * as securityCheck from './securityCheck.ts';
export * as settings from './settings.ts';
export * as signIn from './signIn.ts';
export * as toolEntries from './toolEntries.ts';
export * as tunnel from './tunnel.ts';
export * as updates from './updates.ts';
export * as zivra from './zivra.ts';
