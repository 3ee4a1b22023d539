import { decryptWidgetSecret, type WidgetSecretRecord } from '../toolSecrets.ts';

/** The texts that a screen has opened: in memory only, and only while the screen lives. */
export interface DecryptedSecrets {
  /** Fails when the record does not open, and when nothing is in it: nobody seals an empty text. */
  decrypt(secret: WidgetSecretRecord): Promise<string>;
  /** Undefined until somebody has opened it. */
  peek(secret: WidgetSecretRecord): string | undefined;
  remember(secret: WidgetSecretRecord, text: string): void;
  forget(): void;
}

export function createDecryptedSecrets(widgetId: string): DecryptedSecrets {
  // By the sealed text: an entry that was changed elsewhere has a new one.
  const texts = new Map<unknown, string>();
  return {
    async decrypt(secret) {
      const known = texts.get(secret.cipherText);
      if (known) return known;
      const text = await decryptWidgetSecret(widgetId, secret);
      if (!text) throw new Error('The record is empty.');
      texts.set(secret.cipherText, text);
      return text;
    },
    peek: ({ cipherText }) => texts.get(cipherText),
    remember: ({ cipherText }, text) => void texts.set(cipherText, text),
    forget: () => texts.clear(),
  };
}
