import { t } from 'i18next';

export const encodeFileBase64 = (file: File): Promise<string> =>
  new Promise((done, fail) => {
    const reader = new FileReader();
    reader.onerror = () => fail(new Error(t('shell.profiles.errors.readFile')));
    reader.onload = () => {
      const data = String(reader.result).split('base64,', 2)[1];
      if (data === undefined) fail(new Error(t('shell.profiles.errors.readFile')));
      else done(data);
    };
    reader.readAsDataURL(file);
  });
