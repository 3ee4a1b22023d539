/** The backend's question about an incoming file: "From: DEVICE, File: NAME, Size: BYTES". */
export interface TransferQuestion {
  senderId: string;
  fileName: string;
  size: string;
}

const SENDER = /^From\s*:\s*/i;
const FILE = /^(Filename|File)\s*:\s*/i;
const SIZE = /^(File size|Size)\s*:\s*/i;

/** Null for any other text. A comma or a label inside the file's name is part of the name. */
export function parseTransferQuestion(text: string): TransferQuestion | null {
  const question = text.trim();
  const file = /,\s*(?:Filename|File)\s*:/i.exec(question);
  const size = [...question.matchAll(/,\s*(?:File size|Size)\s*:/gi)].at(-1);
  if (!SENDER.test(question) || !file || !size || size.index < file.index + file[0].length) return null;
  return transferQuestionOf(
    question.slice(0, file.index),
    question.slice(file.index + 1, size.index),
    question.slice(size.index + 1),
  );
}

/** Builds the question from its three parts, with or without their labels. */
export function transferQuestionOf(sender: string, file: string, size: string): TransferQuestion {
  return { senderId: unlabelled(sender, SENDER), fileName: unlabelled(file, FILE), size: unlabelled(size, SIZE) };
}

/** Some backends write a label twice. */
const unlabelled = (part: string, label: RegExp): string => part.trim().replace(label, '').replace(label, '').trim();

/** Device ids are compared without hyphens and regardless of case. */
export const normalizeTransferId = (id: string): string => id.trim().normalize('NFC').replaceAll('-', '').toLowerCase();
