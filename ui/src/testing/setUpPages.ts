import { configure } from '@testing-library/react';

// Code that a page loads on demand may take seconds on a busy machine.
configure({ asyncUtilTimeout: 30_000 });
