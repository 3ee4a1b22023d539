import { expect, test } from 'vitest';
import { createFakeServices } from '../testing/fakeServices.ts';
import { createApplicationRequests } from './application.ts';

test("the client opens the product's web site, if its installation names one", () => {
  const { settings, ...services } = createFakeServices();
  for (const webSite of [null, 'https://orvex.example']) {
    const { handlers } = createApplicationRequests(
      { ...services, settings: { ...settings, webSite } },
      { putAway() {} },
    );
    handlers.messages['open-external']();
  }
  expect(services.platform.opened).toEqual(['https://orvex.example']);
});
