import { decryptWidgetSecret, type WidgetSecretRecord } from '../toolSecrets.ts';

/** The decrypted texts of a screen. They are only kept in memory, and only while the screen is open. */
export interface DecryptedSecrets {
  /** Fails if the record cannot be decrypted. Empty records are damaged, because empty texts are never encrypted. */
  decrypt(secret: WidgetSecretRecord): Promise<string>;
  /** Undefined until the text has been decrypted. */
  peek(secret: WidgetSecretRecord): string | undefined;
  remember(secret: WidgetSecretRecord, text: string): void;
  forget(): void;
}

export function createDecryptedSecrets(widgetId: string): DecryptedSecrets {
  // The key is the encrypted text, because an entry that was changed in another window has a new one.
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
