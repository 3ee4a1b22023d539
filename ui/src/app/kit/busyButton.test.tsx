import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { ModalButton } from './dialog/ModalDialog.tsx';
import { SettingsKitPill } from './settings/Controls.tsx';
import { TkButton } from './tool/Buttons.tsx';

afterEach(cleanup);

test.each([TkButton, ModalButton, SettingsKitPill])(
  'a busy button keeps the focus, but cannot be pressed',
  (Button) => {
    const press = vi.fn();
    const submit = vi.fn((event) => event.preventDefault());
    const form = (busy: boolean) => (
      <form onSubmit={submit}>
        <Button type="submit" busy={busy} disabled={busy} onClick={press}>
          Save
        </Button>
      </form>
    );
    const { rerender } = render(form(false));
    const button = screen.getByRole('button');
    button.focus();
    fireEvent.click(button);
    rerender(form(true));
    fireEvent.click(button);
    // Browsers take the focus away from disabled buttons.
    expect([document.activeElement, button.hasAttribute('disabled')]).toEqual([button, false]);
    expect([press.mock.calls.length, submit.mock.calls.length]).toEqual([1, 1]);
  },
);
