export * from './accounts.ts';
export * from './backend.ts';
export * from './channels.ts';
export * from './desktop.ts';
export * from './endpoints.ts';
export * from './pythonLiteral.ts';
export * from './tools.ts';
export * from './transferQuestion.ts';
